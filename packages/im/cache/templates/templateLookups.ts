/*
 * Collects lookups by template id and sends their ids in one request, after a pause without new
 * ones or as soon as enough ids wait. The answer goes into the message template cache first, and
 * then to those who asked.
 */
import type { Clock } from '#common/clock'
import type { Callbacks } from '#im/client'
import { KWIMCache } from '../cache'
import type { GetTemplates, TemplateUpdate } from '../types'
import type { IMMsgTemplate } from './msgTemplate'

const PAUSE = 200
/**
 * Counts different ids; several lookups of one id count once.
 */
const LIMIT = 50

/** `identifier` tells who asks. */
export type TemplateLookup = { id: string; identifier: string } & Callbacks<IMMsgTemplate>

/** Gathers the templates that messages lack, so that a conversation costs one request and not one for each message. */
export class TemplateLookups {
  /** Asks the service. */
  getTemplates?: GetTemplates
  private waiting = new Map<string, TemplateLookup[]>()
  private readonly identifiers = new Set<string>()
  private cancelPause = () => {}

  constructor(private readonly clock: Clock) {}

  add(lookup: TemplateLookup): void {
    const { id, identifier, error } = lookup
    // An asker is refused through `error` while its earlier lookup is unanswered.
    if (!id || this.identifiers.has(identifier)) return error?.()
    this.identifiers.add(identifier)
    this.waiting.set(id, [...(this.waiting.get(id) ?? []), lookup])
    // Each accepted lookup starts the pause anew. Cancelling first also keeps an old timer from
    // firing after a full batch has gone.
    this.cancelPause()
    if (this.waiting.size >= LIMIT) this.send()
    else this.cancelPause = this.clock.after(PAUSE, () => this.send())
  }

  private send(): void {
    const lookups = this.waiting
    // Replaced before asking, so lookups that come meanwhile wait for the next request, while this
    // answer still finds its own.
    this.waiting = new Map()
    this.getTemplates?.([...lookups.keys()], templates => {
      for (const template of templates) this.answer(template, lookups.get(template.id ?? ''))
      this.identifiers.clear()
    })
  }

  private answer(update: TemplateUpdate, lookups: TemplateLookup[] = []): void {
    // Caught for each template, so a callback that throws does not keep the following templates
    // from their askers.
    try {
      const template = KWIMCache.getMsgTplManager().updateCache(update)
      if (template) for (const { success } of lookups) success?.(template)
    } catch (err) {
      KWIMCache.log('SuccessHandlegetBatchTemplatesError.', 0, err)
    }
  }
}
