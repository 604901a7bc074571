import { constants } from 'node:buffer'

/**
 * The form in which the browser keeps the messages of its protocol: a part of CBOR (RFC 8949). Spoken to in JSON, it
 * would turn each character of each message into the other form, on the thread that also draws its windows.
 */
const kinds = { count: 0, negative: 1, bytes: 2, text: 3 }
const marks = {
  /** These two stand before each record and list, and then its length in bytes. */
  envelope: 0xd8,
  embedded: 0x18,
  /** Bytes without this before them are a text in UTF-16. */
  binary: 0xd6,
  list: 0x9f,
  record: 0xbf,
  end: 0xff,
  false: 0xf4,
  true: 0xf5,
  null: 0xf6,
  double: 0xfb,
}

const envelopeLength = 7

/** A text of base 64, which is a third longer than its bytes, cannot hold more. Only a film that a page sends has as much. */
const longest = (constants.MAX_STRING_LENGTH / 4) * 3

/** Of the message that the bytes begin with, as far as they tell it yet. */
export const lengthOfFirst = (bytes: Buffer) =>
  envelopeLength + (bytes.length < envelopeLength ? 0 : bytes.readUInt32BE(envelopeLength - 4))

export function encode(message: object): Buffer {
  let buffer = Buffer.allocUnsafe(512)
  let at = 0

  function makeRoom(length: number) {
    if (at + length <= buffer.length) return
    const old = buffer
    buffer = Buffer.allocUnsafe(at + length + Math.max(at, 512))
    old.copy(buffer, 0, 0, at)
  }
  /** The count always takes four bytes, for which 26 stands. */
  function putHead(kind: number, count: number, following = 0) {
    makeRoom(5 + following)
    buffer[at] = (kind << 5) | 26
    at = buffer.writeUInt32BE(count, at + 1)
  }
  function putMark(mark: number, following = 0) {
    makeRoom(1 + following)
    buffer[at++] = mark
  }
  function putText(text: string) {
    const length = Buffer.byteLength(text)
    putHead(kinds.text, length, length)
    at += buffer.write(text, at)
  }
  function putBytes(bytes: Uint8Array) {
    putMark(marks.binary)
    putHead(kinds.bytes, bytes.length, bytes.length)
    buffer.set(bytes, at)
    at += bytes.length
  }
  /** The browser's whole numbers have 32 bits. */
  function putNumber(value: number) {
    if (value !== (value | 0)) {
      putMark(marks.double, 8)
      at = buffer.writeDoubleBE(value, at)
    } else if (value < 0) putHead(kinds.negative, -1 - value)
    else putHead(kinds.count, value)
  }
  function putMembers(value: object) {
    putMark(marks.envelope)
    putMark(marks.embedded)
    putHead(kinds.bytes, 0)
    const start = at
    if (Array.isArray(value)) {
      putMark(marks.list)
      value.forEach(put)
    } else {
      putMark(marks.record)
      for (const [key, member] of Object.entries(value)) {
        if (member === undefined) continue
        putText(key)
        put(member)
      }
    }
    putMark(marks.end)
    buffer.writeUInt32BE(at - start, start - 4)
  }
  function put(value: unknown) {
    if (typeof value === 'string') putText(value)
    else if (typeof value === 'boolean') putMark(value ? marks.true : marks.false)
    else if (typeof value === 'number') putNumber(value)
    else if (value instanceof Uint8Array) putBytes(value)
    else if (typeof value === 'object' && value) putMembers(value)
    else putMark(marks.null)
  }

  put(message)
  return buffer.subarray(0, at)
}

/** The message that the buffer begins with. Bytes come as base 64, as the protocol's types have them. */
export function decode(buffer: Buffer): unknown {
  let at = 0

  function takeCount(first: number) {
    const short = first & 31
    if (short < 24) return short
    const length = 1 << (short - 24)
    at += length
    return buffer.readUIntBE(at - length, length)
  }
  function takeText(first: number, encoding: BufferEncoding) {
    const length = takeCount(first)
    at += length
    return length > longest ? '' : buffer.toString(encoding, at - length, at)
  }
  function takeEnd() {
    const isEnd = buffer[at] === marks.end
    if (isEnd) at++
    return isEnd
  }

  function take(): unknown {
    const first = buffer.readUInt8(at++)
    switch (first) {
      case marks.envelope:
        at += envelopeLength - 1
        return take()
      case marks.record: {
        const members: [string, unknown][] = []
        while (!takeEnd()) members.push([take() as string, take()])
        return Object.fromEntries(members)
      }
      case marks.list: {
        const list: unknown[] = []
        while (!takeEnd()) list.push(take())
        return list
      }
      case marks.binary:
        return takeText(buffer.readUInt8(at++), 'base64')
      case marks.double:
        at += 8
        return buffer.readDoubleBE(at - 8)
      case marks.true:
      case marks.false:
        return first === marks.true
      case marks.null:
        return null
    }
    const kind = first >> 5
    if (kind === kinds.count) return takeCount(first)
    if (kind === kinds.negative) return -1 - takeCount(first)
    return takeText(first, kind === kinds.text ? 'utf8' : 'utf16le')
  }

  return take()
}
