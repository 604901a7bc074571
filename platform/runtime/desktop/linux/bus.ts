import { existsSync } from 'node:fs'
import { userInfo } from 'node:os'
import dbus, { type MessageBus } from 'dbus-next'
import { RuntimeError } from '#runtime/errors'

const { Message, Variant } = dbus
export { Variant }
const answerLimit = 5000

/** Where a service stands and what it is asked. */
export interface Service {
  name: string
  path: string
  face: string
}
/** What a call carries: its D-Bus signature and the values. */
export type Values = [signature: string, ...values: unknown[]]

/** A message bus: programs of the desktop call each other over it. */
export interface Bus {
  /** Rejects when nobody answers in time; 0 waits for as long as it takes. */
  call(service: Service, method: string, values?: Values, limit?: number): Promise<unknown[]>
  /** The value of a property. */
  get(service: Service, property: string): Promise<unknown>
  /** Signals of the interface, from whomever. Answers the function that ends it. */
  listen(face: string, signal: string, heard: (values: unknown[], path: string) => void): () => void
  signal(path: string, face: string, name: string, values: Values): void
  readonly raw: MessageBus
  close(): void
}

function sessionAddress() {
  const told = process.env.DBUS_SESSION_BUS_ADDRESS
  if (told) return told
  const usual = `/run/user/${userInfo().uid}/bus`
  if (existsSync(usual)) return `unix:path=${usual}`
  throw new RuntimeError('NotSupported', 'no message bus runs for this user')
}

const systemAddress = () => process.env.DBUS_SYSTEM_BUS_ADDRESS ?? 'unix:path=/var/run/dbus/system_bus_socket'

/** Told so, the library takes Node's own sockets. Those that it would rather take are compiled, and not installed. */
const withOwnSockets = (address: string) =>
  address.replaceAll('unix:path=', 'unix:socket=').replaceAll('unix:abstract=', 'unix:socket=\0')

const busService: Service = {
  name: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  face: 'org.freedesktop.DBus',
}

export async function openBus(which: 'session' | 'system'): Promise<Bus> {
  const address = which === 'system' ? systemAddress() : sessionAddress()
  const raw = dbus.sessionBus({ busAddress: withOwnSockets(address) })
  await new Promise<void>((done, failed) => {
    raw.on('connect', done)
    raw.on('error', failed)
  })

  const call: Bus['call'] = async (service, method, [signature, ...body] = [''], limit = answerLimit) => {
    const { name, path, face } = service
    const message = new Message({ destination: name, path, interface: face, member: method, signature, body })
    let timer: NodeJS.Timeout | undefined
    const late = new Promise<never>((_, failed) => {
      const tell = () => failed(new Error(`${name} does not answer ${method}`))
      if (limit) timer = setTimeout(tell, limit)
    })
    try {
      return (await Promise.race([raw.call(message), late]))?.body ?? []
    } finally {
      clearTimeout(timer)
    }
  }

  return {
    raw,
    call,
    async get({ name, path, face }, property) {
      const properties = { name, path, face: 'org.freedesktop.DBus.Properties' }
      const [variant] = await call(properties, 'Get', ['ss', face, property])
      return (variant as { value: unknown }).value
    },
    listen(face, signal, heard) {
      const rule = `type='signal',interface='${face}',member='${signal}'`
      const listener = (message: { interface?: string; member?: string; body: unknown[]; path: string }) => {
        // Later, so that whoever waits for an answer that came just before has it by then.
        if (message.interface === face && message.member === signal)
          setImmediate(heard, message.body, message.path)
      }
      raw.on('message', listener)
      const warn = (error: Error) => process.emitWarning(error)
      call(busService, 'AddMatch', ['s', rule]).catch(warn)
      return () => {
        raw.removeListener('message', listener)
        call(busService, 'RemoveMatch', ['s', rule]).catch(warn)
      }
    },
    signal(path, face, name, [signature, ...body]) {
      raw.send(Message.newSignal(path, face, name, signature, body))
    },
    close: () => raw.disconnect(),
  }
}
