import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { attempt } from '#common/attempt'
import { newestRequest } from '#common/newestRequest'
import { pageActions } from '#common/pageActions'
import { type ServiceError, isError, serviceApi } from '#http'
import type { MemberTenant } from '#http/contactRecords'
import { KWIMCache } from '#im/cache'
import { Toast, useCommonStore } from '#web/base'
import { type Member, type Person, type Place, memberOf } from './member'

const refreshWorkStatus = (id: string) => {
  // without an id it would ask for everybody
  if (id) void attempt('刷新工作状态', () => pageActions.refreshWorkStatus([id]))
}

/** Looks people up for a card. The newest request wins, and whoever is shown stays when it fails. */
export function useMember(start: Place, onFound: () => void) {
  const loads = newestRequest()
  /** Whom the user wants to see, and where. */
  const place = shallowRef(start)
  let settled = start
  const found = shallowRef<Member>()
  const loading = ref(true)
  const haveEditAuthority = ref(false)
  /** The service knows nobody of that id any more. */
  const isGone = ref(false)
  /** The tenants of the user's own spaces. */
  let allSpaceObj: Map<string, string> | undefined

  async function getConfig() {
    if (allSpaceObj) return
    const reply = await serviceApi.contacts.getConfig()
    if (isError(reply)) return reply
    allSpaceObj = new Map((reply ?? []).map(({ qzId, ytenantId }) => [String(qzId), ytenantId]))
  }

  function begin(next: Place) {
    place.value = next
    loading.value = true
    isGone.value = false
    return loads.begin()
  }

  /** Ends what is under way: the card goes on with whom it has shown. */
  function stay() {
    loads.drop()
    loading.value = false
    place.value = settled
  }

  function fail({ code, response }: ServiceError) {
    Toast(response.message)
    // a page that is not found says nothing of a person
    isGone.value = Number(code) === 404 && response.status !== 404
    stay()
  }

  const inSpace = (at: Place, { qzId, tenantName, ytenantId }: Partial<MemberTenant>): Place => ({
    ...at,
    qzId: String(qzId),
    qzName: tenantName ?? '',
    tenantId: ytenantId || allSpaceObj?.get(String(qzId)) || '',
  })

  async function newGetUserInfo(next: Place, isWanted: () => boolean) {
    const { id, vltUserId, tenantId } = next
    const reply = await serviceApi.contacts.getUserInfo({ tenantId, vltUserId, memberId: id })
    if (!isWanted()) return
    if (isError(reply)) return fail(reply)
    const member = memberOf(next, reply)
    if (!id) refreshWorkStatus(member.id)
    const isDigitalStaff = Number(member.userInfo.isDigitalStaff) || 0
    KWIMCache.getRosterManager().updateCache({
      id: member.id,
      vltUserId: member.vltUserId,
      isDigitalStaff,
      force: true,
    })
    settled = place.value = { ...next, id: member.id, vltUserId: member.vltUserId }
    found.value = member
    loading.value = false
    onFound()
    const power = await serviceApi.contacts.getUserPower({ tenantId })
    if (isWanted() && !isError(power)) haveEditAuthority.value = Boolean(power?.editInfo)
  }

  async function showMember(person: Person) {
    const next: Place = { ...place.value, parent: undefined, ...person }
    const isWanted = begin(next)
    KWIMCache.getRosterManager().updateCache({ id: next.id })
    refreshWorkStatus(next.id)
    const [refusal, tenants] = await Promise.all([
      getConfig(),
      serviceApi.contacts.getTenantList({ vltUserId: next.vltUserId, memberId: next.id }),
    ])
    if (!isWanted()) return
    if (refusal) return fail(refusal)
    if (isError(tenants)) return fail(tenants)
    const spaceList = tenants ?? []
    const space = spaceList.find(({ qzId }) => String(qzId) === next.qzId) ?? spaceList[0]
    const current = { qzId: next.qzId, tenantName: next.qzName }
    await newGetUserInfo(inSpace({ ...next, spaceList }, space ?? current), isWanted)
  }

  /** Shows the same person as another tenant knows them. */
  async function switchQzInfo(space: MemberTenant) {
    const next = inSpace(place.value, space)
    await newGetUserInfo(next, begin(next))
  }

  const retry = () => showMember(place.value)
  const common = useCommonStore()
  watch(
    () => common.onLine,
    isOnLine => isOnLine && !loading.value && !found.value && void retry(),
  )
  onScopeDispose(loads.drop)

  return {
    place,
    /** Nothing before the first answer, and while somebody else is looked up. */
    member: computed(() => (place.value.id === found.value?.id ? found.value : undefined)),
    loading,
    isGone,
    haveEditAuthority,
    showMember,
    switchQzInfo,
    stay,
    forgetParent: () => void (settled = place.value = { ...place.value, parent: undefined }),
    retry,
  }
}
