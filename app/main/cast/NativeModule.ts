import type { Logger } from '#main/types'

type Offered = Record<string, unknown>
/** Functions of a plug-in. What it lacks does nothing. */
export type BridgeAPIs = Readonly<Record<string, (...values: unknown[]) => unknown>>

/** The base of whoever drives a plug-in: without one, or without one of its functions, calls are only logged. */
export abstract class NativeModule {
  private file = ''
  private module: Offered | undefined

  constructor(
    protected readonly logger: Logger,
    private readonly load: (file: string) => Promise<Offered>,
  ) {}

  get loaded(): boolean {
    return this.module !== undefined
  }

  async loadPluginFile(file: string): Promise<boolean> {
    if (this.loaded) return true
    this.file = file
    this.logger.info('NativeModule 开始加载', { file })
    try {
      this.module = await this.load(file)
      this.logger.info('NativeModule 加载成功', { file })
    } catch (err) {
      this.logger.error('NativeModule 加载失败', { file, err })
    }
    return this.loaded
  }

  readonly bridgeAPIs: BridgeAPIs = new Proxy<BridgeAPIs>(
    {},
    {
      get: (_target, name: string) => {
        const found = this.module?.[name]
        if (typeof found === 'function') return found.bind(this.module)
        const reason = this.loaded
          ? 'NativeModule 该模块找不到对应的 bridgeAPI'
          : 'NativeModule 模块没有加载成功'
        return () => this.logger.error(reason, { file: this.file, name })
      },
    },
  )
}
