import { computed, onBeforeUnmount, reactive, ref, shallowRef } from 'vue'
import { type LaunchGroupChatOptions } from '#common/actions/contacts'
import { type WebDialog } from '#common/hostedPages'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { isError, serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import { Toast, useUserStore } from '#web/base'
import { loadGroupLimits } from '#web/shared/groupLimits'
import { type GroupPlan, createSceneGroup } from './createSceneGroup'
import { longest, textLimit } from './limitedText'
import { type LaunchGroupMember, getNormalGroupName, membersOf, splitMembers } from './members'
import { pickMembers } from './pickMembers'
import { useGroupPhoto } from './useGroupPhoto'
import { useGroupSpace } from './useGroupSpace'

const fewest = 3
const usualLimit = 50

/** The form of a new group, and its way to the service. */
export function useNewGroup(
  { selectedMemberArr, teamDialogAddition, autoEnter = true }: LaunchGroupChatOptions,
  close: () => void,
) {
  const { userInfo } = useUserStore()
  const isSuperGroup = teamDialogAddition?.type === 'superGroup'
  let isOpen = true

  const groupMemberList = shallowRef(membersOf(selectedMemberArr, userInfo))
  const space = useGroupSpace(() => groupMemberList.value.map(({ id }) => id), isSuperGroup)
  const isInGorup = computed(() => space.groupTypeValue.value === 'innerGroup')
  const { photo, isStored, ...photoChoice } = useGroupPhoto()

  const limited = textLimit()
  /** What the user wrote. Empty, it gives way to a name made of the members. */
  const changeGroupName = ref<string>()
  const groupName = computed({
    get: () => changeGroupName.value ?? (isInGorup.value ? '' : getNormalGroupName(groupMemberList.value)),
    set: name => (changeGroupName.value = limited(name, longest.name)),
  })
  const nameAgain = () => void (changeGroupName.value ||= undefined)

  const introduction = ref('')
  const groupIntroduce = computed({
    get: () => introduction.value,
    set: text => (introduction.value = limited(text, longest.introduction)),
  })
  const isCheckNewMember = ref(false)
  const isPub = ref(true)

  function setMembers(members: LaunchGroupMember[]) {
    groupMemberList.value = members
    nameAgain()
    space.membersChanged()
  }

  const limits = shallowRef<Awaited<ReturnType<typeof loadGroupLimits>>>()
  void loadGroupLimits().then(found => (limits.value = found))
  const limit = computed(() => {
    const { tenantId } = KWIMCache.getDigestManager().getSpace(space.zoneValue.value) ?? {}
    return limits.value?.(tenantId).maxNum || usualLimit
  })

  const tooMany = () => lang('当前租户允许创建的最大群人数为<%=max%>，请重新确认群成员', { max: limit.value })
  /** What is wrong with the form: what its row says, and what a click on the button answers. */
  const memberFault = computed(() => {
    const { length } = groupMemberList.value
    if (length < fewest) {
      const row = lang('群里人太少啦！至少需要<%=num%>位成员', { num: fewest })
      return { row, toast: lang('请选择至少3人') }
    }
    return length > limit.value ? { row: tooMany(), toast: tooMany() } : undefined
  })
  const nameFault = computed(() =>
    groupName.value.trim()
      ? undefined
      : { row: lang('请填写群名称，不能为空哦'), toast: lang('请输入群名称') },
  )
  const fault = () => memberFault.value ?? nameFault.value

  const shown = reactive({ hasAttemptSubmit: false, touchedMember: false, touchedGroupName: false })

  let picker: WebDialog | undefined
  const isPicking = ref(false)
  async function selectMembersClick() {
    if (isPicking.value) return
    isPicking.value = true
    picker = await pickMembers({
      members: groupMemberList.value,
      limit: limit.value,
      isSuperGroup,
      isWanted: () => isOpen,
      take: picked => isOpen && setMembers(membersOf(picked, userInfo)),
    }).catch(() => undefined)
    isPicking.value = false
  }

  const isSubmitting = ref(false)

  async function create(plan: GroupPlan, securityKey = '') {
    const isDone = await createSceneGroup(plan, { securityKey, autoEnter })
    isSubmitting.value = false
    if (isDone) close()
  }

  const planOf = (): GroupPlan => ({
    kind: space.groupTypeValue.value,
    name: groupName.value,
    spaceId: space.zoneValue.value,
    photo: photo.value,
    introduction: groupIntroduce.value,
    isCheckNewMember: isCheckNewMember.value,
    isPub: isPub.value,
    isSuperGroup,
    members: groupMemberList.value,
  })

  /** Some companies want every new group confirmed on the phone. */
  async function validateTip(plan: GroupPlan) {
    const { memberIdList } = splitMembers(plan.members)
    const qzId = Number(plan.spaceId)
    const check = await serviceApi.group.checkSecurityPopup({ qzId, scene: 'CREATE', memberIdList })
    if (!isOpen) return
    if (isError(check)) logger.error({ message: '创建群检测安全弹窗失败', extra: { check } })
    if (isError(check) || !check?.needPopup) return create(plan)
    let isConfirmed = false
    await pageActions.openSafeGuardDialog({
      businessScene: 'CREATE',
      async callback({ securityKey }) {
        isConfirmed = true
        if (isOpen) await create(plan, securityKey)
      },
      closed: () => isConfirmed || (isSubmitting.value = false),
    })
  }

  /** What the user sees may still change: the service looks at the members, and the photo is on its way. */
  async function isReady() {
    const [isSettled, isPhotoStored] = await Promise.all([space.isSettled(), isStored()])
    return isOpen && isSettled && isPhotoStored
  }

  async function confirm() {
    shown.hasAttemptSubmit = true
    const wrong = fault()
    if (wrong) return void Toast(wrong.toast)
    if (isSubmitting.value) return
    isSubmitting.value = true
    try {
      if (await isReady()) {
        const late = fault()
        if (!late) return await validateTip(planOf())
        Toast(late.toast)
      }
    } catch (error) {
      logger.error({ message: '创建群失败', extra: { error } })
    }
    isSubmitting.value = false
  }

  space.membersChanged()
  onBeforeUnmount(() => {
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
    chooseKind(kind: Parameters<typeof space.chooseKind>[0]) {
      space.chooseKind(kind)
      nameAgain()
    },
    isInGorup,
    photo,
    ...photoChoice,
    groupName,
    groupIntroduce,
    isCheckNewMember,
    isPub,
    shown,
    memberFault,
    nameFault,
    confirm,
    isSubmitting,
  }
}
