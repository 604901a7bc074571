import { computed } from 'vue'
import { serviceApi } from '#http'
import type { InternalGroup } from '#http/contactRecords'
import { usePagedList } from '#web/shared/paging/usePagedList'
import { rowOfInternal } from './groupRows'
import type { GroupKind } from './kinds'
import { useCachedGroups } from './useCachedGroups'

const pageSize = 100

/** The groups of the company come from the service, in pages. */
function useInternalGroups() {
  const list = usePagedList<InternalGroup[], InternalGroup>({
    event: '内部群',
    ask: pageNum => serviceApi.contacts.getList({ groupType: '1', pageNum, pageSize }),
    read: groups => groups ?? [],
    keyOf: group => group.imGroupId,
    isMore: groups => groups.length >= pageSize,
  })
  list.restart()
  return {
    rows: computed(() => list.data.value.map(rowOfInternal)),
    isLoading: computed(() => list.isLoading.value && !list.data.value.length),
    pages: list,
  }
}

export function useGroupList(kind: GroupKind) {
  if (kind === 'team') return useInternalGroups()
  return { ...useCachedGroups(kind), pages: undefined }
}
