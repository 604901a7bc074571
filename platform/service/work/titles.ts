import type { Translate } from '../pages/language'

/** Requests are called after who made them, "李四提交的差旅管理": everybody reads that in his own language. */
export function titleIn(title: string, t: Translate): string {
  const [, name, what] = /^(.+?)提交的(.+)$/.exec(title) ?? []
  return name && what ? t('{name}提交的{what}', { name, what: t(what) }) : title
}
