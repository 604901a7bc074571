import { toDisplayString as display } from 'vue'
import { bearableText } from '#common/bearableText'

/** What compiled templates are made of. Each text in double braces goes through here, whoever has written it. */
export * from 'vue'
export const toDisplayString = (value: unknown): string => bearableText(display(value))
