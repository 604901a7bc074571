/** Raised for a text that cannot be an address. */
export class JSJaCJIDInvalidException extends Error {
  override readonly name = 'JSJaCJIDInvalidException'
}

const forbidden = /[" &'/:<>@]/

function checked(part: string): string {
  const character = forbidden.exec(part)?.[0]
  if (character) throw new JSJaCJIDInvalidException(`forbidden char in nodename: ${character}`)
  return part
}

/** The address of a person, group or public account: node@domain/resource. */
export class JSJaCJID {
  private node = ''
  private domain = ''
  private resource = ''

  constructor(text: string) {
    const slash = text.indexOf('/')
    const bare = slash < 0 ? text : text.slice(0, slash)
    const at = bare.indexOf('@')
    this.setNode(bare.slice(0, Math.max(at, 0)))
    this.setDomain(bare.slice(at + 1))
    if (slash >= 0) this.setResource(text.slice(slash + 1))
  }

  getNode(): string {
    return this.node
  }

  getDomain(): string {
    return this.domain
  }

  getResource(): string {
    return this.resource
  }

  getBareJID(): string {
    return `${this.node}@${this.domain}`
  }

  setNode(node: string): this {
    this.node = checked(node)
    return this
  }

  setDomain(domain: string): this {
    if (!domain) throw new JSJaCJIDInvalidException('domain name missing')
    this.domain = checked(domain)
    return this
  }

  setResource(resource: string): this {
    this.resource = resource
    return this
  }

  removeResource(): this {
    return this.setResource('')
  }

  clone(): JSJaCJID {
    return new JSJaCJID(this.toString())
  }

  /** Whether both name the same person, group or account, on whatever device. */
  isEntity(other: JSJaCJID | string): boolean {
    const address = typeof other === 'string' ? new JSJaCJID(other) : other
    return this.getBareJID() === address.getBareJID()
  }

  toString(): string {
    const node = this.node && `${this.node}@`
    const resource = this.resource && `/${this.resource}`
    return node + this.domain + resource
  }
}
