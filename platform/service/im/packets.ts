import type { Fields } from '../http/call'
import type { Device } from './hub'

/** What answers the requests that are neither messages nor receipts, by opcode. */
export type PacketHandlers = Map<number, (device: Device, packet: Fields) => void>
