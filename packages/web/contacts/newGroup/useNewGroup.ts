/*
 * Joins members, space, size, texts and photo into the state of one form, and leads it to the
 * service. A change of members goes through setMembers, which has the shared spaces looked up
 * again. Confirming checks the form, waits for answers on their way, checks again, takes a plan
 * and asks for the phone where needed before the group is made. isOpen is shared by these steps,
 * which look at it after waiting, so a closed form does nothing more.
 */
import { computed, onBeforeUnmount, ref, shallowRef } from 'vue'
import type { LaunchGroupChatOptions } from '#common/actions/contacts'
import type { WebDialog } from '#common/hostedPages'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { isError, serviceApi } from '#http'
import { Toast, oneAtATime, useUserStore } from '#web/base'
import { type GroupPlan, groupMaker } from './createSceneGroup'
import { type LaunchGroupMember, getNormalGroupName, membersOf, splitMembers } from './members'
import { pickMembers } from './pickMembers'
import { useGroupPhoto } from './useGroupPhoto'
import { type FormFault, useGroupSize } from './useGroupSize'
import { useGroupSpace } from './useGroupSpace'
import { useGroupTexts } from './useGroupTexts'

/** The form of a new group, and its way to the service. */
export function useNewGroup(
  { selectedMemberArr, teamDialogAddition, autoEnter = true }: LaunchGroupChatOptions,
  close: () => void,
) {
  const { userInfo } = useUserStore()
  const isSuperGroup = teamDialogAddition?.type === 'superGroup'
  let isOpen = true

  // Kept as the very array the form began with: isFilled compares by identity, so any later list
  // counts as a change, even one with the same people.
  const given = membersOf(selectedMemberArr, userInfo)
  const groupMemberList = shallowRef(given)
  const space = useGroupSpace(() => groupMemberList.value.map(({ id }) => id), isSuperGroup)
  const isInnerGroup = computed(() => space.groupTypeValue.value === 'innerGroup')
  // isStored is taken out here to stay internal; the rest is handed on to the form.
  const { photo, isStored, ...photoChoice } = useGroupPhoto()

  /** An inner group has no name of its own accord. */
  const usualName = () => (isInnerGroup.value ? '' : getNormalGroupName(groupMemberList.value))
  const { nameAgain, ...texts } = useGroupTexts(usualName)
  const { groupName } = texts
  const isCheckNewMember = ref(false)
  const isPub = ref(true)

  // The list is replaced first, because membersChanged reads the ids at once through the getter
  // given to useGroupSpace.
  function setMembers(members: LaunchGroupMember[]) {
    groupMemberList.value = members
    nameAgain()
    space.membersChanged()
  }

  const { limit, memberFault } = useGroupSize(
    () => groupMemberList.value.length,
    () => space.zoneValue.value,
  )
  // A name of blanks alone counts as empty.
  const nameFault = computed((): FormFault | undefined =>
    groupName.value.trim()
      ? undefined
      : { row: lang('请填写群名称，不能为空哦'), toast: lang('请输入群名称') },
  )
  const fault = () => memberFault.value ?? nameFault.value

  /** A row says what is wrong with it once the user has been there, or has tried to go on. */
  const hasAttemptSubmit = ref(false)
  const touchedMember = ref(false)
  const touchedGroupName = ref(false)
  const memberAlert = computed(() =>
    hasAttemptSubmit.value || touchedMember.value ? memberFault.value?.row : undefined,
  )
  const nameAlert = computed(() =>
    hasAttemptSubmit.value || touchedGroupName.value ? nameFault.value?.row : undefined,
  )

  let picker: WebDialog | undefined
  const isPicking = ref(false)
  // isPicking covers only the time until the dialog stands, so quick clicks do not open two. A
  // failure leaves picker undefined, and the button works again.
  async function selectMembersClick() {
    if (isPicking.value) return
    isPicking.value = true
    picker = await pickMembers({
      members: groupMemberList.value,
      limit: limit.value,
      isSuperGroup,
      isWanted: () => isOpen,
      // membersOf gets the user along with the picked people, as it did for the first list.
      take: picked => isOpen && setMembers(membersOf(picked, userInfo)),
    }).catch(() => undefined)
    isPicking.value = false
  }

  const createSceneGroup = groupMaker({ autoEnter, isWanted: () => isOpen })

  // The form closes only when the maker reports success; otherwise it stays, with everything
  // written in it.
  async function create(plan: GroupPlan, securityKey = '') {
    if (await createSceneGroup(plan, securityKey)) close()
  }

  const planOf = (): GroupPlan => ({
    kind: space.groupTypeValue.value,
    name: groupName.value,
    spaceId: space.zoneValue.value,
    photo: photo.value,
    introduction: texts.groupIntroduce.value,
    isCheckNewMember: isCheckNewMember.value,
    isPub: isPub.value,
    isSuperGroup,
    members: groupMemberList.value,
  })

  /** Some companies want every new group confirmed on the phone. */
  async function validateTip(plan: GroupPlan) {
    const { memberIdList } = splitMembers(plan.members)
    const qzId = Number(plan.spaceId)
    // Asked with the people alone, since splitMembers has set the assistants apart.
    const check = await serviceApi.group.checkSecurityPopup({ qzId, scene: 'CREATE', memberIdList })
    if (!isOpen) return
    if (isError(check)) logger.error({ message: '创建群检测安全弹窗失败', extra: { check } })
    if (isError(check) || !check?.needPopup) return create(plan)
    // Settles once. When the phone has confirmed, callback comes before closed and its key stands;
    // closed alone gives undefined.
    const securityKey = await new Promise<string | undefined>((confirmed, failed) => {
      pageActions
        .openSafeGuardDialog({
          businessScene: 'CREATE',
          callback: answer => confirmed(answer.securityKey),
          closed: () => confirmed(undefined),
        })
        .catch(failed)
    })
    if (securityKey !== undefined && isOpen) await create(plan, securityKey)
  }

  /** What the user sees may still change: the service looks at the members, and the photo is on its way. */
  async function isReady() {
    // The order matters: settling may turn the form from inner to cooperation, and only an inner
    // group waits for its photo.
    const isComplete = (await space.isSettled()) && (!isInnerGroup.value || (await isStored()))
    return isOpen && isComplete
  }

  // oneAtATime keeps a second click from starting another creation while this one runs.
  const [confirm, isSubmitting] = oneAtATime(async () => {
    hasAttemptSubmit.value = true
    const wrong = fault()
    if (wrong) return void Toast(wrong.toast)
    try {
      if (!(await isReady())) return
      // The waiting may have changed kind, space or members, and the limit with them. The plan,
      // too, is taken only after this, so it holds what the user sees now.
      const late = fault()
      if (late) Toast(late.toast)
      else await validateTip(planOf())
    } catch (error) {
      logger.error({ message: '创建群失败', extra: { error } })
    }
  })

  // Starts the first look at the given members. Without it no spaces for an inner group would be
  // on offer when the form appears.
  space.membersChanged()
  onBeforeUnmount(() => {
    // Set before the picker is closed, so that nothing it still reports changes the members.
    isOpen = false
    picker?.close()
  })

  return {
    isSuperGroup,
    groupMemberList,
    setMembers,
    selectMembersClick,
    isPicking,
    ...space,
    // Stands after the spread of space and replaces its chooseKind, so that an emptied name gives
    // way to the usual one of the new kind.
    chooseKind(kind: Parameters<typeof space.chooseKind>[0]) {
      space.chooseKind(kind)
      nameAgain()
    },
    isInnerGroup,
    photo,
    ...photoChoice,
    ...texts,
    isCheckNewMember,
    isPub,
    touchedMember,
    memberAlert,
    touchedGroupName,
    nameAlert,
    /** With more than the form began with, and what was written in it. */
    isFilled: computed(() => groupMemberList.value !== given || Boolean(photo.value)),
    isDimmed: computed(() => Boolean(fault()) || isSubmitting.value),
    confirm,
    isSubmitting,
  }
}
