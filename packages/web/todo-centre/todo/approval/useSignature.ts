/*
 * Holds the image and mode of a decision's signature while the approval dialog is open. An earlier
 * signature is fetched at the start if the signature rules ask for it, or for a batch unless its
 * caller rules out the preview; until the reply comes, and after a failed one, the start values
 * stand. Drawing, taking the earlier one and removing are acts of the user, and they set isChosen.
 */
import { ref, shallowRef } from 'vue'
import { isError, serviceApi } from '#http'
import type { ApprovalAnswer, ApproveDialog } from './answer'

/** The signature of a decision: drawn now, or the last one that the service knows. */
export function useSignature({
  info,
  cloundSign = {},
  isMultiApprove = false,
  canPreviewHistorySign = true,
}: ApproveDialog) {
  const signImage = ref('')
  const signMode = ref<ApprovalAnswer['signMode']>('sign_name')
  const historySign = shallowRef('')
  const forceNoSignFlag = ref(false)
  /** The user has chosen for himself. */
  const isChosen = ref(false)

  function take(image: string, mode: ApprovalAnswer['signMode']) {
    signImage.value = image
    signMode.value = mode
  }

  async function loadHistory() {
    const reply = await serviceApi.todoCenter.getSignHistoryByItem({ primaryId: info?.primaryId })
    if (isError(reply)) return
    const { vltSign, workflowSign } = reply.result ?? {}
    historySign.value = vltSign?.signUrl || workflowSign?.signUrl || ''
    const isPreselected = cloundSign.withcloudsignature || info?.withcloudsignature
    // Asked only after the await: if the user has acted meanwhile, the late reply fills
    // historySign but leaves his image alone.
    if (historySign.value && isPreselected && !isChosen.value) take(historySign.value, 'sign_history')
  }
  if (cloundSign.usecloudsignature || (isMultiApprove && canPreviewHistorySign)) void loadHistory()

  return {
    signImage,
    signMode,
    historySign,
    forceNoSignFlag,
    isSignedAnew: isChosen,
    draw(image: string) {
      isChosen.value = true
      take(image, 'sign_name')
    },
    useHistory() {
      isChosen.value = true
      take(historySign.value, 'sign_history')
    },
    remove() {
      isChosen.value = true
      signImage.value = ''
      forceNoSignFlag.value = true
    },
  }
}
