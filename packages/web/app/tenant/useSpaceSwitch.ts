import { shallowRef } from 'vue'
import { notBuiltWork } from '#common/notBuilt'
import { type SpaceRecord } from '#common/records'

/** The user's spaces, and the way from one to another without a new sign-in. */
export function useSpaceSwitch() {
  const qzList = shallowRef<SpaceRecord[]>([])
  return {
    /** Empty until `getQzList` has loaded it. */
    qzList,
    getQzList: (): Promise<void> => notBuiltWork('getQzList'),
    /** To the space, or to the identity there that the record names. Resolves when the page works for it. */
    handleSwitchQz: (_space: SpaceRecord): Promise<void> => notBuiltWork('handleSwitchQz'),
  }
}
