type Handler = (packet?: unknown) => unknown

/** Handlers by event. Names are compared without regard to case. */
export class EventTable {
  private readonly handlers = new Map<string, Handler[]>()

  register<Packet>(event: string, handler: (packet: Packet) => unknown): void {
    const name = event.toLowerCase()
    const handlers = this.handlers.get(name) ?? []
    handlers.push(handler as Handler)
    this.handlers.set(name, handlers)
  }

  /** Calls the handlers in their order, up to the first that returns a true value. */
  fire(event: string, packet?: unknown): void {
    this.handlers.get(event.toLowerCase())?.some(handler => handler(packet))
  }
}
