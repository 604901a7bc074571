import { call } from './call'

/** One conversation of a category that the user made. */
export interface CategoryChat {
  businessId: string
  businessType: 'chat' | 'groupchat' | 'pubaccount'
  isAssistant?: boolean
  gid?: string
  [field: string]: unknown
}

/** A filter of the conversation list: built in, of the user's groups, or the user's own. */
export interface ConversationCategory {
  id: string
  code?: string | number
  name: string
  sort?: number
  /** 0 hides it. */
  show?: number
  preset?: number
  chatList?: CategoryChat[]
}

type CustomGroup = Required<Pick<ConversationCategory, 'name' | 'chatList'>>

export const msgGroupCategory = {
  getCategoryGroup: () =>
    call.get<ConversationCategory[]>('/sorrel-ec-link/customCategory/pc/getList', {}, { signed: true }),
  addCustomGroup: ({ name, chatList }: CustomGroup) =>
    call.post<ConversationCategory>('/sorrel-ec-link/customCategory/pc/add', { name, chatList }),
  updateCustomGroup: ({ name, chatList, id }: CustomGroup & { id: string }) =>
    call.post<ConversationCategory>('/sorrel-ec-link/customCategory/pc/update', { name, chatList, id }),
  deleteCustomGroup: ({ id }: { id: string }) =>
    call.post('/sorrel-ec-link/customCategory/pc/delete', { id }),
  sortCustomGroup: ({ sortList }: { sortList: { id: string; sort: number; show: number }[] }) =>
    call.post('/sorrel-ec-link/customCategory/pc/reorder', { sortList }),
}
