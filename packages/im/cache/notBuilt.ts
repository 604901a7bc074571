import { notBuiltError } from '#constant/notBuilt'

/** An operation of the cache that nobody has built yet: its caller fails with the name. */
export function notBuilt(name: string): never {
  throw notBuiltError(name)
}

/** The same for a whole group of operations. */
export const notBuiltOperations = <Operations extends object>(
  owner: string,
  names: (keyof Operations & string)[],
): Operations =>
  Object.fromEntries(names.map(name => [name, () => notBuilt(`${owner}.${name}`)])) as unknown as Operations
