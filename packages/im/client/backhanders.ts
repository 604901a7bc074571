import type { Backhanders, IMOptions } from './types'

type Kind = keyof Backhanders
type Hook = (options: IMOptions) => void

/** The hooks of the service managers, by kind and name. They run in the order of their registration. */
export class BackhanderTable {
  private readonly hooks = { monitor: new Map<string, Hook>(), initCallback: new Map<string, Hook>() }

  constructor(private readonly reportError: (message: string, err: unknown) => void) {}

  /** A name given again replaces its hook and keeps its place. */
  add(backhanders: Backhanders): void {
    for (const kind of ['monitor', 'initCallback'] as const) {
      for (const [name, hook] of Object.entries(backhanders[kind] ?? {})) this.hooks[kind].set(name, hook)
    }
  }

  run(kind: Kind, options: IMOptions = {}): void {
    for (const [name, hook] of this.hooks[kind]) {
      try {
        hook(options)
      } catch (err) {
        this.reportError(`exeBackhander: ${kind} ${name} Error.`, err)
      }
    }
  }
}
