import type { IMMsgTemplate } from '../../templates/msgTemplate'

export interface I18nUpdate {
  id?: string
  templateId?: string
  /** What fills the template; without one, the texts by language. */
  data?: Record<string, unknown>
}

/** The texts of a template message or of a card, by language. */
export class IMI18n {
  id = ''
  template?: IMMsgTemplate
  data?: Record<string, Record<string, string>>
  /** Labels and values in their order, by language. */
  kv?: Record<string, Record<string, string>[]>

  constructor(update?: I18nUpdate) {
    if (update) this.build(update)
  }

  build(update: I18nUpdate): void {
    this.id ||= update.id ?? ''
  }
}
