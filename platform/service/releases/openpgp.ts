/*
 * Makes a signing key and writes its public half and its signatures as OpenPGP packets. The
 * constructor turns the stored key into the body of the key packet and derives the fingerprint
 * from it; both the public key's self-signature and the signatures of files then go through the
 * same private method, which names that fingerprint as the issuer.
 */
import {
  type KeyObject,
  createHash,
  createPrivateKey,
  createPublicKey,
  generateKeyPairSync,
  sign,
} from 'node:crypto'

/** As much of OpenPGP as a publisher needs: one key that signs. */

const algorithm = { ed25519: 22, sha256: 8 }
const packet = { signature: 2, publicKey: 6, userId: 13 }
const signs = { file: 0x00, identity: 0x13 }
const curve = Buffer.from('092b06010401da470f01', 'hex')

function number(value: number, bytes: number) {
  const written = Buffer.alloc(bytes)
  written.writeUIntBE(value, 0, bytes)
  return written
}

/**
 * The byte 0xff announces a length of four bytes, whatever the size of the body.
 */
const packetOf = (tag: number, body: Buffer) =>
  Buffer.concat([Buffer.from([0xc0 | tag, 0xff]), number(body.length, 4), body])

/** With the count of its bits before it. */
function integer(bytes: Buffer) {
  const from = bytes.findIndex(byte => byte !== 0)
  const digits = bytes.subarray(from)
  // clz32 counts within 32 bits, 24 more than a byte has, hence the correction. A key point of 33
  // bytes that starts with 0x40 gives 264 - 25 + 24 = 263 bits.
  return Buffer.concat([number(digits.length * 8 - Math.clz32(digits[0]!) + 24, 2), digits])
}

/**
 * The length counts the type byte too and is a single byte, so contents must stay short.
 */
const part = (type: number, content: Buffer) =>
  Buffer.concat([Buffer.from([content.length + 1, type]), content])

const armour = (kind: string, content: Buffer) =>
  [
    `-----BEGIN PGP ${kind}-----`,
    '',
    ...(content.toString('base64').match(/.{1,64}/g) ?? []),
    `-----END PGP ${kind}-----`,
    '',
  ].join('\n')

export class Publisher {
  readonly #key: KeyObject
  readonly #body: Buffer
  readonly #fingerprint: Buffer
  /** In seconds. */
  readonly #since: number

  constructor(stored: { key: string; since: number }) {
    this.#key = createPrivateKey(stored.key)
    this.#since = stored.since
    // The DER form of an Ed25519 public key ends with its 32 raw bytes.
    const point = createPublicKey(this.#key).export({ type: 'spki', format: 'der' }).subarray(-32)
    const head = Buffer.concat([
      Buffer.from([4]),
      number(stored.since, 4),
      Buffer.from([algorithm.ed25519]),
      curve,
    ])
    this.#body = Buffer.concat([head, integer(Buffer.concat([Buffer.from([0x40]), point]))])
    // Needs the body set above, which the hashed form reads.
    this.#fingerprint = createHash('sha1').update(this.#hashed).digest()
  }

  /**
   * The result is what the constructor takes. Both values must be kept together: the time goes
   * into the fingerprint, so another time would make another key for clients.
   */
  static create = (now: number) => ({
    key: generateKeyPairSync('ed25519').privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
    since: Math.floor(now / 1000),
  })

  get #hashed() {
    return Buffer.concat([Buffer.from([0x99]), number(this.#body.length, 2), this.#body])
  }

  #sign(kind: number, content: Buffer) {
    const parts = Buffer.concat([
      part(33, Buffer.concat([Buffer.from([4]), this.#fingerprint])),
      part(2, number(this.#since, 4)),
    ])
    const head = Buffer.concat([
      Buffer.from([4, kind, algorithm.ed25519, algorithm.sha256]),
      number(parts.length, 2),
      parts,
    ])
    // The trailer carries the length of the hashed head, which fixes where the content ends and
    // the head begins.
    const end = Buffer.concat([Buffer.from([4, 0xff]), number(head.length, 4)])
    const digest = createHash('sha256').update(content).update(head).update(end).digest()
    // Ed25519 takes no separate hash name, hence null; the message it signs is the SHA-256 digest.
    const signature = sign(null, digest, this.#key)
    // The short key id is added after hashing, so the signature does not cover it.
    const issuer = part(16, this.#fingerprint.subarray(-8))
    return packetOf(
      packet.signature,
      Buffer.concat([
        head,
        number(issuer.length, 2),
        issuer,
        digest.subarray(0, 2),
        integer(signature.subarray(0, 32)),
        integer(signature.subarray(32)),
      ]),
    )
  }

  /** What clients check signatures with. */
  get publicKey(): string {
    const name = Buffer.from('Korvane releases')
    // Binds the name to the key: 0xb4 and a length of four bytes precede it in what is hashed,
    // though not in its own packet.
    const identity = Buffer.concat([this.#hashed, Buffer.from([0xb4]), number(name.length, 4), name])
    return armour(
      'PUBLIC KEY BLOCK',
      Buffer.concat([
        packetOf(packet.publicKey, this.#body),
        packetOf(packet.userId, name),
        this.#sign(signs.identity, identity),
      ]),
    )
  }

  /** Apart from what it signs. */
  signature = (content: Buffer): Buffer => this.#sign(signs.file, content)
  signatureText = (content: string): string => armour('SIGNATURE', this.signature(Buffer.from(content)))
}
