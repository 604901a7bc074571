import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import { newestRequest } from '#common/newestRequest'
import { textOf } from '#common/json'
import { isError, serviceApi } from '#http'
import { type Colleague } from '#http/contactRecords'
import { Toast } from '#web/base'
import { type ListOwner } from './member'

const idOf = ({ memberId, vltUserId }: Colleague) => textOf(memberId) || vltUserId

/** The subordinates of a person, or the sub-agents of an agent, page by page. */
export function useDegree({ member_id, vltUserId, tenantId, digitalCode = '', isAgent }: ListOwner) {
  const degreeList = shallowRef<Colleague[]>([])
  const keyword = ref('')
  const loading = ref(false)
  const hasFailed = ref(false)
  const noMore = ref(false)
  const searches = newestRequest()
  /** The page that comes next: it moves on once that has come. */
  let page = 1
  let isAsking = false

  async function ask() {
    if (isAgent) {
      const filter = { keyword: keyword.value || undefined }
      const query = { tenantId, digitalCode, pageNum: page, pageSize: 100, ...filter }
      const reply = await serviceApi.contacts.getSubIpaStaff(query)
      return isError(reply) ? reply : { rows: reply?.dataList, total: reply?.total }
    }
    const query = { tenantId, vltUserId, memberId: member_id, pageNum: page, pageSize: 10 }
    const reply = await serviceApi.contacts.getListByVltUserId(query)
    return isError(reply) ? reply : { rows: reply?.contactsUserInfoList, total: reply?.total }
  }

  async function load(isWanted: () => boolean) {
    isAsking = true
    hasFailed.value = false
    const reply = await ask()
    if (!isWanted()) return
    isAsking = loading.value = false
    if (isError(reply)) {
      hasFailed.value = true
      return void Toast(reply.response.message)
    }
    const known = new Set(degreeList.value.map(idOf))
    const rows = Array.isArray(reply.rows) ? reply.rows.filter(row => !known.has(idOf(row))) : []
    page++
    degreeList.value = [...degreeList.value, ...rows]
    // a page without anybody new is the last one, whatever the service counts
    noMore.value = !rows.length || degreeList.value.length >= (reply.total ?? 0)
  }

  /** From the first page on. */
  function restart() {
    page = 1
    noMore.value = false
    degreeList.value = []
    return load(searches.begin())
  }

  function start() {
    loading.value = true
    return restart()
  }
  void start()
  watch(keyword, restart)
  onScopeDispose(searches.drop)

  return {
    degreeList,
    keyword,
    loading,
    hasFailed,
    start,
    loadMore: () => isAsking || noMore.value || load(searches.begin()),
  }
}
