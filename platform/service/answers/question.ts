import type { Backend } from '../backend'

/** What a member asks one of the company's assistants. */
export interface Question {
  company: Backend
  member: number
  /** The company for which he asks. */
  tenant: string
  text: string
}

/** Answers what it is there for, and nothing else. */
export type Skill = (question: Question) => string | undefined

export const listed = (lines: readonly string[]): string =>
  lines.map((line, index) => `${index + 1}. ${line}`).join('\n')
