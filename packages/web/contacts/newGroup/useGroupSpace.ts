import { computed, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import { newestRequest } from '#common/newestRequest'
import { untilAnswered } from '#http/untilAnswered'
import { type ServiceError, isError, serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import { Toast, useUserStore } from '#web/base'

export type GroupKind = 'innerGroup' | 'cooperationGroup'

interface OfferedSpace {
  id: string
  name?: string
}

interface SharedSpaces {
  isInGroup?: boolean
  qzList?: { id: string | number; name: string; ytenantId: string }[]
}

interface Check {
  success?: (answer: SharedSpaces) => void
  error?: (reason: ServiceError) => void
}

/** Which company the group belongs to. Only people who share a space can have an inner group, and the service knows. */
export function useGroupSpace(memberIds: () => string[], isSuperGroup: boolean) {
  const { userInfo } = useUserStore()
  const ownSpace = String(userInfo.qz_id ?? '')

  const groupTypeValue = ref<GroupKind>('innerGroup')
  /** The service has looked at the present members. */
  const isAnswered = ref(false)
  /** They share a space. */
  const isInGroupTemp = ref(false)
  const innerGroupList = shallowRef<OfferedSpace[]>([])
  /** The last choice under each kind. */
  const chosen = reactive<Record<GroupKind, string>>({ innerGroup: '', cooperationGroup: '' })
  const zoneValue = computed({
    get: () => chosen[groupTypeValue.value],
    set: id => (chosen[groupTypeValue.value] = id),
  })

  const allSpaces = (): OfferedSpace[] => KWIMCache.getDigestManager().spaceList.array
  const spaceList = computed(() =>
    groupTypeValue.value === 'innerGroup' ? innerGroupList.value : allSpaces(),
  )
  const selectedZoneName = computed(() => spaceList.value.find(({ id }) => id === zoneValue.value)?.name)

  /** The user has turned to a kind while the service was still being asked. */
  let hasChosen = false

  function changeKind(kind: GroupKind) {
    groupTypeValue.value = kind
    if (kind === 'cooperationGroup') chosen.cooperationGroup ||= ownSpace
  }

  function take({ isInGroup, qzList = [] }: SharedSpaces) {
    isInGroupTemp.value = isInGroup === true
    if (!isInGroupTemp.value) {
      if (isSuperGroup) chosen.cooperationGroup = ownSpace
      return changeKind('cooperationGroup')
    }
    innerGroupList.value = qzList
      .filter(({ ytenantId }) => !isSuperGroup || ytenantId === userInfo.tenant_id)
      .map(({ id, name }) => ({ id: String(id), name }))
    chosen.innerGroup = innerGroupList.value[0]?.id ?? ''
    if (!hasChosen) changeKind('innerGroup')
  }

  const newest = newestRequest()
  onScopeDispose(newest.drop)
  /** Ends with the first answer or failure. After a failure the service is asked again by and by. */
  let firstTry = Promise.resolve()

  function checkSpace(): void {
    const isWanted = newest.begin()
    isAnswered.value = hasChosen = false
    const memberIdList = memberIds()
    firstTry = new Promise(done => {
      let isFirst = true
      async function ask({ success, error }: Check) {
        const answer = await serviceApi.contacts.isInSameSpace({ memberIdList })
        if (isError(answer)) error?.(answer)
        else success?.(answer)
        isFirst = false
        done()
      }
      untilAnswered(
        ask,
        {
          success(answer: SharedSpaces) {
            if (!isWanted()) return
            isAnswered.value = true
            take(answer)
          },
          error: ({ message }: ServiceError) => isFirst && Toast(message),
        },
        { event: 'isInSameSpace', isWanted },
      )
    })
  }

  async function newestTry(): Promise<void> {
    const waitedFor = firstTry
    await waitedFor
    if (waitedFor !== firstTry) await newestTry()
  }

  return {
    groupTypeValue,
    isAnswered,
    isInGroupTemp,
    zoneValue,
    spaceList,
    selectedZoneName,
    chooseKind(kind: GroupKind) {
      hasChosen = true
      changeKind(kind)
    },

    /** The members are others now. */
    membersChanged() {
      chosen[groupTypeValue.value === 'innerGroup' ? 'cooperationGroup' : 'innerGroup'] = ''
      checkSpace()
    },

    /** Whether the kind suits the present members. An inner group must not let in people from outside by mistake. */
    async isSettled(): Promise<boolean> {
      await newestTry()
      if (isAnswered.value || groupTypeValue.value === 'cooperationGroup') return true
      checkSpace()
      await newestTry()
      return isAnswered.value
    },
  }
}
