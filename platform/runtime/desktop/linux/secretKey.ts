/*
 * Looks up a secret by fixed attributes in the user's keyring, and stores 32 random bytes under
 * them when the search finds nothing. The session opened first goes along with both the reading
 * and the storing.
 */
import { randomBytes } from 'node:crypto'
import { type Bus, type Service, Variant } from '#runtime/desktop/linux/bus'

type Secret = [session: string, parameters: Buffer, value: Buffer, kind: string]

const secrets = (path: string, face: string): Service => ({
  name: 'org.freedesktop.secrets',
  path: `/org/freedesktop/secrets${path}`,
  face: `org.freedesktop.Secret.${face}`,
})
const service = secrets('', 'Service')
const keyring = secrets('/aliases/default', 'Collection')
const attributes = { application: 'korvane', purpose: 'key' }

/** The client's key in the user's keyring, made when it is missing. Rejects when the keyring is locked or missing. */
export async function keyInKeyring(bus: Bus): Promise<Buffer> {
  const [, session] = await bus.call(service, 'OpenSession', ['sv', 'plain', new Variant('s', '')])
  const [open, locked] = (await bus.call(service, 'SearchItems', ['a{ss}', attributes])) as [
    string[],
    string[],
  ]
  // Going on would make a second key beside the locked one.
  if (locked.length) throw new Error('the keyring is locked')
  if (open.length) {
    const [found] = await bus.call(service, 'GetSecrets', ['aoo', open.slice(0, 1), session])
    const [secret] = Object.values(found as Record<string, Secret>)
    // The third field of the secret is its value.
    return Buffer.from(secret![2])
  }
  // A search without matches does not show whether the default keyring is open.
  if (await bus.get(keyring, 'Locked')) throw new Error('the keyring is locked')
  const key = randomBytes(32)
  const properties = {
    'org.freedesktop.Secret.Item.Label': new Variant('s', 'Korvane'),
    'org.freedesktop.Secret.Item.Attributes': new Variant('a{ss}', attributes),
  }
  const secret: Secret = [session as string, Buffer.alloc(0), key, 'application/octet-stream']
  const [item] = await bus.call(keyring, 'CreateItem', ['a{sv}(oayays)b', properties, secret, true])
  // A slash instead of an item means that a prompt must come first. The key is not stored then, so
  // returning it would give one that the next search cannot find.
  if (item === '/') throw new Error('the keyring asks for the user')
  return key
}
