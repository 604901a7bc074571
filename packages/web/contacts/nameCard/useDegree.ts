/*
 * Feeds a paged list from one of two services, chosen by isAgent, and brings both replies to the
 * same rows and total. The functions given to the paging helper tell it how to fetch a page, read
 * its rows, tell them apart and know the end. Loading starts at once and starts over when the
 * keyword changes.
 */
import { ref, watch } from 'vue'
import { textOf } from '#common/json'
import { isError, serviceApi } from '#http'
import type { Colleague } from '#http/contactRecords'
import { usePagedList } from '#web/shared/paging/usePagedList'
import type { ListOwner } from './member'

/** The subordinates of a person, or the sub-agents of an agent, page by page. */
export function useDegree({ member_id, vltUserId, tenantId, digitalCode = '', isAgent }: ListOwner) {
  const keyword = ref('')

  async function ask(pageNum: number) {
    if (isAgent) {
      const filter = { keyword: keyword.value || undefined }
      const query = { tenantId, digitalCode, pageNum, pageSize: 100, ...filter }
      const reply = await serviceApi.contacts.getSubIpaStaff(query)
      return isError(reply) ? reply : { rows: reply?.dataList, total: reply?.total }
    }
    const query = { tenantId, vltUserId, memberId: member_id, pageNum, pageSize: 10 }
    const reply = await serviceApi.contacts.getListByVltUserId(query)
    return isError(reply) ? reply : { rows: reply?.contactsUserInfoList, total: reply?.total }
  }

  const list = usePagedList({
    event: '下级',
    ask,
    read: ({ rows }): readonly Colleague[] => (Array.isArray(rows) ? rows : []),
    keyOf: ({ memberId, vltUserId }) => textOf(memberId) || vltUserId,
    // With a total of 25, 20 rows held mean more and 25 end the list; a missing total counts as 0.
    isMore: ({ total = 0 }, held) => held < total,
  })
  list.restart()
  watch(keyword, list.restart)
  return { ...list, keyword }
}
