/* oxlint-disable typescript/no-explicit-any -- goes with the last missing member */
const told = new Set<string>()
const wrappers = new WeakMap<object, object>()

/**
 * While the runtime is being built, its missing members do nothing here instead of stopping the client. They are
 * told on the console. To be removed as soon as it tells none.
 */
export function withMissingMembers<Target>(target: Target, path = 'runtime'): Target {
  if (typeof target !== 'object' || target === null) return target
  const known = wrappers.get(target)
  if (known) return known as Target
  const isLive = path === 'runtime' || 'partition' in target || 'on' in target || 'handle' in target
  if (!isLive) return target
  const wrapped: object = new Proxy(target, {
    get(object: any, name: any) {
      const member = object[name]
      // Pages do not know their address yet.
      if (name === 'url' && !member && object.kind === 'own') return `${object.core?.origin}/`
      if (typeof name === 'symbol' || name === 'then') return member
      if (!(name in object)) {
        if (!told.has(`${path}.${name}`)) process.stderr.write(`missing: ${path}.${name}\n`)
        told.add(`${path}.${name}`)
        return (..._args: unknown[]) => (/^on(ce)?$/.test(name) ? () => {} : Promise.resolve([]))
      }
      if (typeof member !== 'function') return withMissingMembers(member, `${path}.${name}`)
      return (...args: any[]) => {
        const wrappedArgs = args.map(arg =>
          typeof arg === 'function'
            ? (...inner: any[]) => arg(...inner.map(each => withMissingMembers(each, name)))
            : arg,
        )
        const answer = member.apply(object, wrappedArgs)
        if (answer instanceof Promise) return answer.then(each => withMissingMembers(each, `${path}.${name}`))
        return withMissingMembers(answer, `${path}.${name}`)
      }
    },
  })
  wrappers.set(target, wrapped)
  return wrapped as Target
}
