import { shallowRef } from 'vue'
import { newestRequest } from '#common/newestRequest'
import { pageActions } from '#common/pageActions'
import type { SpaceRecord } from '#common/records'
import { serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import { useBusEvents } from '#web/base'
import { getQzList as loadSpaces } from '../session/spaces'
import { readIdentities } from './identities'

/** What the last list brought; a card without a network shows it too. */
const knownSpaces = (): SpaceRecord[] =>
  KWIMCache.getDigestManager().spaceList.array.flatMap(({ name = '', tenantId, ...space }) =>
    tenantId ? { ...space, name, tenantId } : [],
  )

/** The user's spaces, and the way from one to another without a new sign-in. */
export function useSpaceSwitch() {
  /** `getQzList` brings it up to date. */
  const qzList = shallowRef(knownSpaces())

  async function getIdentityList() {
    const identities = readIdentities(await serviceApi.common.getIdentityList())
    qzList.value = qzList.value.map(space => {
      const identityList = identities[space.tenantId]
      return identityList?.length ? { ...space, identityList } : space
    })
  }

  const loading = newestRequest()

  /** Resolves when the identities are there too. After a failure the list stays as it was. */
  async function getQzList() {
    const isWanted = loading.begin()
    let isLoaded = false
    await loadSpaces(spaces => {
      if (!isWanted()) return
      qzList.value = spaces
      isLoaded = true
    })
    if (isLoaded) await getIdentityList()
  }

  /** Another identity is in use now. */
  const refresh = () => void (qzList.value.length && getQzList())
  useBusEvents({ onSpaceChanged: refresh })

  return {
    qzList,
    getQzList,
    getIdentityList,
    /** To the space, or to the identity there that the record names. Resolves when the page works for it. */
    handleSwitchQz: pageActions.switchSpace,
  }
}
