import { computed, ref } from 'vue'
import { serviceApi } from '#http'
import { type InternalGroup } from '#http/contactRecords'
import { usePages } from '../parts/usePages'
import { rowOfInternal } from './groupRows'
import { type GroupKind } from './kinds'
import { useCachedGroups } from './useCachedGroups'

const pageSize = 100

/** The groups of the company come from the service, in pages. */
function useInternalGroups() {
  const list = usePages<InternalGroup[], InternalGroup>({
    ask: pageNum => serviceApi.contacts.getList({ groupType: '1', pageNum, pageSize }),
    read: groups => groups ?? [],
    keyOf: group => group.imGroupId,
    isMore: groups => groups.length >= pageSize,
  })
  list.restart()
  return {
    rows: computed(() => list.data.value.map(rowOfInternal)),
    isLoading: list.isLoading,
    hasFailed: list.hasFailed,
    load: list.loadMore,
    loadMore: () => void (list.hasMore.value && list.loadMore()),
  }
}

export function useGroupList(kind: GroupKind) {
  if (kind === 'team') return useInternalGroups()
  const none = () => {}
  return { ...useCachedGroups(kind), hasFailed: ref(false), load: none, loadMore: none }
}
