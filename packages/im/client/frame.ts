export const PACKET_HEADER_SIZE = 13

const range = (START: number, END: number) => ({ START, END, SIZE: END - START })

/** Where the header's fields stand. All are unsigned and big-endian. */
export const PACKET_STRUCT = {
  CONSOLE_FRAME: range(0, 1),
  OPCODE: range(1, 3),
  PACKET_LEN: range(3, 7),
  VERSION: range(7, 9),
  SEQ_ID: range(9, 13),
}

/** An outgoing packet. Without content it travels as its header alone. */
export class JumpPacket<Content = unknown> {
  readonly content?: Content
  readonly sFrame = 0
  readonly version = 0x0100
  readonly seqId = 0

  constructor(
    content: Content | null | undefined,
    readonly opcode: number,
  ) {
    if (content) this.content = content
  }
}

/** What a frame says: its kind, and the text of its body (empty when there is none). */
export interface Frame {
  opcode: number
  body: string
}

const encoder = new TextEncoder()
const decoder = new TextDecoder()

/** The bytes of one packet, which make one binary message of the socket. */
export function encodeFrame(packet: JumpPacket): Uint8Array<ArrayBuffer> {
  const body = packet.content == null ? new Uint8Array() : encoder.encode(JSON.stringify(packet.content))
  const frame = new Uint8Array(PACKET_HEADER_SIZE + body.length)
  const header = new DataView(frame.buffer)
  header.setUint8(PACKET_STRUCT.CONSOLE_FRAME.START, packet.sFrame)
  header.setUint16(PACKET_STRUCT.OPCODE.START, packet.opcode)
  header.setUint32(PACKET_STRUCT.PACKET_LEN.START, body.length)
  header.setUint16(PACKET_STRUCT.VERSION.START, packet.version)
  header.setUint32(PACKET_STRUCT.SEQ_ID.START, packet.seqId)
  frame.set(body, PACKET_HEADER_SIZE)
  return frame
}

/** A message shorter than its header says gives what is there; bytes after the declared body do not count. */
export function decodeFrame(data: ArrayBuffer | Uint8Array): Frame {
  const bytes = data instanceof Uint8Array ? data : new Uint8Array(data)
  const header = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const length = header.getUint32(PACKET_STRUCT.PACKET_LEN.START)
  return {
    opcode: header.getUint16(PACKET_STRUCT.OPCODE.START),
    body: decoder.decode(bytes.subarray(PACKET_HEADER_SIZE, PACKET_HEADER_SIZE + length)),
  }
}
