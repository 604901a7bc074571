/*
 * Holds the state behind the meeting dialog. The props settle at once which providers can be
 * chosen; plan and personal number arrive later and fill their refs, from which the account notes
 * are computed. Nothing waits for them, so confirming early simply goes without a personal number.
 * `confirm` closes the dialog and hands the choice to `onCustomConfirm`.
 */
import { computed, ref } from 'vue'
import { MeetingInviteType, MeetingType } from '#common/constants'
import { lang } from '#common/language'
import { formatPhoneNumber } from '#common/text'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import { DBManager } from '#im/database'
import { Toast } from '#web/base'
import { zhumuAccount } from '../zhumu'
import { codeIn } from './codeIn'
import type { MeetingDialogOptions, PersonalMeeting } from './openMeetingDialog'

const { TENCENT, ZHUMU } = MeetingType
const { JOIN_MEETING } = MeetingInviteType

/** The second provider's plans, as the local database keeps them. */
const plan = { unknown: 1, free: 2, paid: 3 }
const planKey = 'isFreePlan'

/** What the user may set before a meeting, and what his account is good for. */
export function useMeetingDialog(props: MeetingDialogOptions, close: () => void) {
  const { inviteType, tenantId, supportTypes, userConfig } = props
  const isJoin = inviteType === JOIN_MEETING
  const hasChoice = supportTypes.length > 1
  const meetingTypes = hasChoice
    ? [
        { type: TENCENT, label: lang('腾讯') },
        { type: ZHUMU, label: lang('瞩目') },
      ]
    : []
  // Without a choice it is the one supported type, or ZHUMU when the list is empty.
  const meetingType = ref(hasChoice ? TENCENT : (supportTypes[0] ?? ZHUMU))
  const meetingTitle = lang('<%=username%>的快速会议', { username: vuexBridge.getLogonUser()?.name ?? '' })
  const code = ref(props.meetingCode)
  const zhumuPlan = ref(plan.free)
  const personalMeeting = ref<PersonalMeeting>()
  const usePersonalMeeting = ref(false)

  async function loadPlan() {
    const keyword = planKey
    // The cached plan bridges the time until the account answers. A failed read gives '', which
    // becomes 0 and so `unknown`.
    zhumuPlan.value = Number(await DBManager.manager.readCache({ keyword }).catch(() => '')) || plan.unknown
    const { isFreePlan } = (await zhumuAccount()) ?? {}
    // Without a clear answer the cached plan stays.
    if (typeof isFreePlan !== 'boolean') return
    zhumuPlan.value = isFreePlan ? plan.free : plan.paid
    await DBManager.manager.saveCache({ keyword, value: String(zhumuPlan.value) })
  }

  async function loadPersonalMeeting() {
    const record = await serviceApi.meetingCenter.personalMeetingConfig({ tenantId })
    if (isError(record) || !record?.meetingCode) return
    personalMeeting.value = { ...record, meetingCode: formatPhoneNumber(record.meetingCode) }
    usePersonalMeeting.value = Boolean(userConfig?.usingPersonalMeetingCode)
  }

  if (hasChoice) void loadPlan()
  // Where there is a choice TENCENT comes first, so the number is loaded then too.
  if (!isJoin && meetingType.value === TENCENT) void loadPersonalMeeting()

  const isTencent = computed(() => meetingType.value === TENCENT)
  // A missing account type counts as free, an unknown plan does not.
  const isFree = computed(() =>
    isTencent.value ? (userConfig?.accountType ?? 'free') === 'free' : zhumuPlan.value === plan.free,
  )
  const account = computed(() => {
    if (isTencent.value) {
      return isFree.value
        ? {
            label: lang('免费账号'),
            notes: [lang('可召开2人不限时会议'), lang('可召开3-100人限时40分钟会议')],
            advice: lang('如需不限时会议能力,请联系管理员升级服务'),
          }
        : { label: lang('高级账号'), notes: [lang('可召开500人不限时会议')] }
    }
    return isFree.value
      ? { label: lang('个人版'), notes: [lang('可召开限时40分钟会议')] }
      : { label: lang('付费版'), notes: [lang('可召开不限时会议')] }
  })

  return {
    isJoin,
    meetingTypes,
    meetingType,
    meetingTitle,
    code,
    personalMeeting,
    usePersonalMeeting,
    isTencent,
    isFree,
    account,
    company: KWIMCache.getDigestManager().getSpaceByTenantId(tenantId)?.name ?? '',

    /** Out of an invitation, the number alone. */
    onPaste(event: ClipboardEvent) {
      const found = codeIn(event.clipboardData?.getData('text/plain') ?? '')
      // Without a number in it, the text is pasted as usual.
      if (!found) return
      event.preventDefault()
      code.value = formatPhoneNumber(found)
    },

    confirm() {
      const meetingCode = code.value.trim()
      // Only joining needs a number; a start goes on with an empty one.
      if (isJoin && !meetingCode) return void Toast(lang('请输入会议号'))
      // Closed first, because a refused number may bring up a new dialog.
      close()
      const choice = { meetingType: meetingType.value, subject: meetingTitle, meetingCode }
      // The switch may still be on after a change to ZHUMU, where the personal number does not
      // count.
      const own = usePersonalMeeting.value && isTencent.value ? personalMeeting.value : undefined
      // Later keys win, so the own number replaces whatever stands in the field.
      props.onCustomConfirm(
        own
          ? { ...choice, personalMeeting: { ...own }, meetingCode: own.meetingCode, inviteType: JOIN_MEETING }
          : choice,
      )
    },
  }
}
