import { recordsIn } from '#common/json'
import { logger } from '#common/logger'
import { BaseList, type Callbacks, type KWIMChat } from '#im/client'
import { KWIMCache } from '../cache'
import { persist } from '../persist'
import type { TemplateUpdate } from '../types'
import type { IMMsgTemplate } from './msgTemplate'

export interface TemplateStart {
  localLoaded?: () => void
  remoteLoaded?: () => void
  error?: Callbacks['error']
}

export type TemplatePull = { timeStamp?: number } & Callbacks<void>

interface Stored {
  storaged: TemplateUpdate[]
  timeStamp: number
}

/** Where templates come from, and where they are kept. */
interface Source {
  /** The key of the service's time of the last pull. */
  stamp: string
  read(): Promise<object[]>
  /** Gives nothing when they could not be stored. */
  write(templates: { id: string }[]): Promise<unknown>
  ask(request: Parameters<KWIMChat['getMessageTemplate']>[0]): void
}

/** Templates by their ids: first as the local table has them, then with what the service has changed since. */
export class TemplateStore<Template extends IMMsgTemplate> extends BaseList<Template> {
  /** The rows of a user's table, read once. */
  private stored?: { user: string; rows: Promise<TemplateUpdate[]> }
  private merged?: TemplateUpdate[]

  constructor(
    private readonly kind: new () => Template,
    private readonly source: Source,
  ) {
    super()
  }

  updateCache(update: TemplateUpdate): Template | undefined {
    if (!update.id) return
    const template = this.get(update.id) ?? this.set(update.id, new this.kind())
    template?.build(update)
    return template
  }

  async getStoraged(done: (stored: Stored) => void): Promise<void> {
    done(await this.readStored())
  }

  async getLocal(done: (timeStamp: number) => void): Promise<void> {
    done(await this.loadStored())
  }

  /** Once merged, the rows are older than what has come from the service since. */
  protected async loadStored(): Promise<number> {
    const { storaged, timeStamp } = await this.readStored()
    if (storaged !== this.merged) for (const row of storaged) this.updateCache(row)
    this.merged = storaged
    return timeStamp
  }

  /** Without the table the service is asked for everything. */
  private async readStored(): Promise<Stored> {
    const user = KWIMCache.chat.getUserID()
    if (this.stored?.user !== user) {
      this.stored = { user, rows: this.source.read() as Promise<TemplateUpdate[]> }
    }
    try {
      const [storaged, stamp] = await Promise.all([
        this.stored.rows,
        KWIMCache.database.manager.readCache({ keyword: this.source.stamp }),
      ])
      return { storaged: storaged ?? [], timeStamp: Number(stamp) || 0 }
    } catch (err) {
      logger.warn({ message: '读取本地模板失败', extra: { err } })
      this.stored = undefined
      return { storaged: [], timeStamp: 0 }
    }
  }

  getRemote({ timeStamp = 0, success, error }: TemplatePull): void {
    persist(this.source.stamp, this.source.ask, {
      ts: timeStamp,
      sessionId: KWIMCache.getSessionId(),
      accessToken: KWIMCache.getAccessToken(),
      success: ({ data, nextTs }) => {
        const templates = recordsIn(data) as (TemplateUpdate & { id: string })[]
        for (const template of templates) this.updateCache(template)
        this.store(templates, timeStamp, nextTs).catch((err: unknown) =>
          logger.warn({ message: '保存模板时间戳失败', extra: { err } }),
        )
        success?.()
      },
      error,
    })
  }

  /** The next pull begins where this one ended, once its templates are stored. */
  private async store(templates: { id: string }[], since: number, time?: number): Promise<void> {
    const { stamp: keyword, write } = this.source
    const isStored = !templates.length || (await write(templates))
    if (isStored && time) await KWIMCache.database.manager.saveTime({ keyword, since, time })
  }
}
