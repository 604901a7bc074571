import type { IconName } from '#web/base'

export interface NavEntry {
  label: string
  icon: IconName
  route: string
}

const page = (label: string, icon: IconName, name: string): NavEntry => ({
  label,
  icon,
  route: `/main/contacts/${name}`,
})

/** Stands for the user's own company, which has rows of its own. */
export const ownCompany = page('组织架构', 'icon-space', 'myDepts')
export const otherCompanies = page('我的其他企业', 'icon-buildings', 'otherTenant')
export const friendRequests = page('新的好友', 'icon-user-plus', 'friendRecv')

/** An outside member belongs to no group of the company. */
export const navListOf = (isOutMember: boolean): NavEntry[] => [
  ownCompany,
  otherCompanies,
  page('最近聊天', 'icon-recent', 'daily'),
  page('特别关注', 'icon-special', 'specialFocus'),
  ...(isOutMember
    ? []
    : [page('内部群', 'icon-users', 'team'), page('项目群', 'icon-nav-workbench', 'project')]),
  page('我的好友', 'icon-user', 'friend'),
  friendRequests,
  page('协作群', 'icon-cooperation', 'group'),
]
