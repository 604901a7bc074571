import type { RouteLocationNormalizedLoaded } from 'vue-router'

/** The three kinds of groups have the same pages, and differ in these. */
export const groupKinds = {
  /** Of one company. */
  team: { title: '内部群', enter: '进入内部群', none: '暂无内部群' },
  project: { title: '项目群', enter: '进入项目', none: '暂无群组' },
  /** Across companies. */
  group: { title: '协作群', enter: '进入群组', none: '暂无群组' },
} as const

export type GroupKind = keyof typeof groupKinds

const kinds = Object.keys(groupKinds) as GroupKind[]

export const kindOf = ({ path }: Pick<RouteLocationNormalizedLoaded, 'path'>): GroupKind =>
  kinds.find(kind => path.startsWith(`/main/contacts/${kind}/`)) ?? 'group'

export const listRoute = (kind: GroupKind) => ({ path: `/main/contacts/${kind}/list`, query: {} })

export const membersRoute = (kind: GroupKind, id: string) => ({
  path: `/main/contacts/${kind}/member/${encodeURIComponent(id)}`,
  query: {},
})

/** The group whose members the page shows. */
export const groupIdOf = (
  { params }: Pick<RouteLocationNormalizedLoaded, 'params'>,
  kind: GroupKind,
): string => String(params[`${kind}Id`] ?? '')
