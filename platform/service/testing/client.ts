/*
 * Signs and encrypts requests with the settings of the running service it is given, then sends
 * them over HTTP and returns the parsed JSON. `post` signs body and query together in `address`
 * and hands the result to `request`; `passwordLogin` seals its fields first and then takes the
 * same path. The `cookie` field goes out with requests but is not filled from responses, so a test
 * sets it itself.
 */
import { type KeyLike, constants, createCipheriv, createHash, publicEncrypt, randomBytes } from 'node:crypto'
import type { Service } from '../index'

type Fields = Record<string, unknown>

/**
 * This padding is random, so the same text gives a different result each time, and the text must
 * be at least 11 bytes shorter than the RSA modulus.
 */
const seal = (key: KeyLike, text: string) =>
  publicEncrypt({ key, padding: constants.RSA_PKCS1_PADDING }, Buffer.from(text)).toString('base64')

/** Signs and seals requests as a client does, for tests that talk to the service over HTTP. */
export class TestClient {
  cookie = ''
  device = 'aa:bb:cc:dd:ee:ff'

  constructor(readonly service: Service) {}

  /** A signed address; `signed` are the fields that the signature covers besides the common ones. */
  address(path: string, signed: Fields = {}, query: Record<string, string> = {}): string {
    const { signSuffix } = this.service.settings
    const common = {
      vercode: '8.5.2',
      language: 'zh_CN',
      et: String(Date.now() / 1000),
      mirrel_product_line: 'pc',
    }
    // The common fields are spread last and so win over a signed field of the same name.
    const covered: Fields = { ...signed, ...common }
    // Falsy values (empty text, 0, false, undefined) stay out of the signature, and sorting makes
    // the order of the fields irrelevant: { b: 2, a: 'x', c: '' } begins the text with
    // "a=x+b=2+et=".
    const text = Object.keys(covered)
      .filter(name => covered[name])
      .sort()
      .map(name => `${name}=${String(covered[name])}`)
      .join('+')
    // The suffix goes into the hash but not into the address. `locale` is the reverse: sent, but
    // not covered unless `signed` names it.
    const ek2 = createHash('sha256')
      .update(text + signSuffix)
      .digest('hex')
    return `${path}?${new URLSearchParams({ ...common, locale: 'zh_CN', ...query, ek2 })}`
  }

  async request(method: string, address: string, body?: unknown): Promise<Fields> {
    const response = await fetch(this.service.url + address, {
      method,
      headers: { 'Content-Type': 'application/json', cookie: this.cookie },
      ...(body !== undefined && { body: JSON.stringify(body) }),
    })
    // The status is not looked at, so an error answer in JSON is returned like any other; a body
    // that is not JSON rejects.
    return (await response.json()) as Fields
  }

  /** Posts a body that the signature covers. */
  post = (path: string, body: Fields = {}, query: Record<string, string> = {}) =>
    this.request('POST', this.address(path, { ...body, ...query }, query), body)

  /** A random key for the fields of one request, the fields sealed with it. */
  sealFields(fields: Record<string, string>) {
    // The 32 hex digits themselves, read as ASCII, are the 32 bytes that AES-256 needs. Decoded as
    // hex they would be 16, and `createCipheriv` would throw.
    const hex = randomBytes(16).toString('hex')
    const sealed = Object.entries(fields).map(([name, text]) => {
      // ECB takes no initialization vector, hence null. A cipher cannot go on after `final`, so
      // every field gets its own.
      const cipher = createCipheriv('aes-256-ecb', Buffer.from(hex, 'ascii'), null)
      return [name, Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]).toString('base64')]
    })
    return {
      hex,
      fields: {
        ...Object.fromEntries(sealed),
        key: seal(this.service.settings.identityPublicKey, hex),
      } as Fields,
    }
  }

  sealForDevice = (text: string) => seal(this.service.settings.devicePublicKey, text)

  /**
   * `more` comes last, so a test can replace any field, the sealed ones included.
   */
  passwordLogin = (username: string, password: string, more: Fields = {}) =>
    this.post('/sorrel-ec-base/login/pc/login/passwordLogin', {
      ...this.sealFields({ username }).fields,
      password: this.sealForDevice(password),
      encryptDeviceId: this.sealForDevice(this.device),
      countryCode: '86',
      deviceModel: '',
      isAutoLogin: false,
      pwdRuleFlag: true,
      systemLanguage: 'zh_CN',
      ...more,
    })
}
