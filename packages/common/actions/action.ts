import { logger } from '../logger'

/** Loads the function of the feature that owns an action. */
type Owner<Options, Result> = () => Promise<(options: Options) => Result | Promise<Result>>

/** What a feature does when others ask for it. The page says at its start which module owns it. */
export function action<Options = void, Result = void>() {
  let name = ''
  let owner: Owner<Options, Result> | undefined
  let loading: ReturnType<Owner<Options, Result>> | undefined
  /** Once for all: calls that wait for it go on in their order. What failed to load is tried again. */
  function load(found: Owner<Options, Result>) {
    loading ??= found().catch((error: unknown) => {
      loading = undefined
      throw error
    })
    return loading
  }
  /** The log is told of a failure, so that callers need not look at it. */
  const run = async (options: Options): Promise<Result> => {
    try {
      if (!owner) throw new Error('Nobody owns this action here')
      return await (
        await load(owner)
      )(options)
    } catch (error) {
      logger.warn({ message: '页面操作失败', extra: { name, error } })
      throw error
    }
  }
  const ownedBy = (found: Owner<Options, Result>) => {
    owner = found
    loading = undefined
  }
  return Object.assign(run, { ownedBy, named: (given: string) => void (name = given) })
}

/** Each action is known by its key. */
export function named<Table extends Record<string, { named(name: string): void }>>(table: Table): Table {
  for (const [name, { named: learn }] of Object.entries(table)) learn(name)
  return table
}
