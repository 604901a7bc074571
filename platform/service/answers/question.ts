import type { Backend } from '../backend'

/** What a member asks one of the company's assistants. */
export interface Question {
  company: Backend
  member: number
  /** The company for which he asks. */
  tenant: string
  text: string
  /** Where everybody hears the answer: what other groups talk about is not for this one. */
  group?: string
}

/** Answers what it is there for, and nothing else. */
export type Skill = (question: Question) => string | undefined

export const listed = (lines: readonly string[]): string =>
  lines.map((line, index) => `${index + 1}. ${line}`).join('\n')
