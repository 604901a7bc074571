import { computed, onBeforeUnmount, type Ref, ref, watch } from 'vue'
import { useRouter } from 'vue-router'
import { debounceCall } from '#common/calls'
import { $eventbus } from '#common/eventbus'
import type { HostedMessage, MemberPickerResult, WebDialogOptions } from '#common/hostedPages'
import { type Fields, fieldsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { isTrustedPage } from '#http'
import { isInField } from '#web/base'
import type WebContainer from '#web/shared/web-container/WebContainer.vue'
import { getSelectMembersParams } from './pickerParameters'
import { createPickerBridge } from './pickerBridge'
import { openTaskDetail } from './taskDetail'

export interface WebDialogProps {
  options: WebDialogOptions
  /** What it shows now. Empty while the address is looked for. */
  url: string
  visible: boolean
  zIndex: number
  /** Takes the dialog away, or hides the shared one. */
  close: () => void
}

const longestMessage = 200
const betweenConfirms = 1000

/** Which header stands above the page. One with a message line has its own. */
export const getDialogHeaderOptions = ({ title = '', showMessage, showHeader }: WebDialogOptions) => ({
  title: showMessage ? lang('选择成员') : title,
  showMessage: Boolean(showMessage),
  showHeader: !showMessage && showHeader === true,
})

/** Whose page it is, where it is none of the service. A dialog of the client would vouch for it otherwise. */
export function foreignHost(address: string) {
  if (!URL.canParse(address) || address === 'about:blank' || isTrustedPage(address)) return ''
  const { host, protocol } = new URL(address)
  return host || protocol
}

/** What the page in the dialog may ask of it. */
export function useWebDialog(props: WebDialogProps, host: Ref<InstanceType<typeof WebContainer> | null>) {
  const router = useRouter()
  const messageText = ref('')
  const isPageTrusted = () => isTrustedPage(host.value?.hostedPage.address() ?? '')
  const bridge = createPickerBridge({
    postMessage: record => void (isPageTrusted() && host.value?.postMessage(record)),
  })
  const nothing = () => {}
  /** Of the picker that is shown. */
  let confirm: (result: MemberPickerResult) => void = nothing
  let cancel = nothing

  const gather = ({ meta = {}, showMessage }: WebDialogOptions) =>
    getSelectMembersParams(meta, { showMessage: Boolean(showMessage) })
  /** What the picker starts with is gathered while its page loads; a page that is loaded anew gets it fresh. */
  let gathered: Promise<Fields> | undefined
  watch(
    () => props.options,
    options => {
      messageText.value = ''
      confirm = cancel = nothing
      bridge.forget()
      gathered = options.resourceType === 'selectMembers' ? gather(options) : undefined
      gathered?.catch(() => {})
    },
    { immediate: true },
  )
  onBeforeUnmount(bridge.end)

  /** `data` goes to the hosted page that opened the dialog. */
  function hideDialog(data?: unknown) {
    const { fromWebview, onClose } = props.options
    if (data !== undefined && data !== null) fromWebview?.postMessage(fieldsOf(data))
    props.close()
    onClose?.()
  }

  /** What the picker says is done in the user's name, so no page that stands elsewhere or in its place may say it. */
  const fromPicker = (answer: (data: unknown) => unknown) => (message: HostedMessage) => {
    if (props.options.resourceType === 'selectMembers' && isPageTrusted()) return answer(message.data)
    logger.warn({ message: '不是选人页面，未处理其消息', extra: { type: message.type } })
  }

  const tellOpener = (message: HostedMessage) => props.options.callback?.(message, host.value?.hostedPage)
  const close = () => hideDialog()
  function answerAndClose(message: HostedMessage) {
    tellOpener(message)
    close()
  }

  function invokeForPicker(data: Fields) {
    if (data.callbackKey === 'onConfirm') {
      const [result] = Array.isArray(data.args) ? data.args : []
      confirm({ ...fieldsOf(result), messageText: messageText.value })
      return close()
    }
    if (data.callbackKey === 'onCancel') {
      cancel()
      return close()
    }
    void bridge.invoke(data)
  }

  const handlers: Record<string, (message: HostedMessage) => unknown> = {
    onLoad: tellOpener,
    PCTXLAddSchedule: tellOpener,
    selectMembersInvokeHostCallback: fromPicker(data => invokeForPicker(fieldsOf(data))),
    selectMembersWebCallbackResponse: fromPicker(bridge.settle),
    close: ({ data }) => hideDialog(data),
    closeTXLAdd: close,
    scheduleEditCancel: close,
    closeQuicklyVm: close,
    save: () => props.options.isMultiSelect && $eventbus.$emit('multiSelectStatusChanged', false),
    openDetail: async ({ id }) => (await openTaskDetail(textOf(id), router)) && close(),
    scheduleEditConfirm: answerAndClose,
    confirm: answerAndClose,
    createScheduleSuccess: answerAndClose,
    createQuicklyVmSuccess: answerAndClose,
  }

  function onMessage(record: unknown) {
    const message = fieldsOf(record) as HostedMessage
    const type = textOf(message.type).trim()
    if (props.visible && Object.hasOwn(handlers, type)) void handlers[type]!({ ...message, type })
  }

  /** The picker's page has loaded. What it gets tells of all groups and chats, so it must be the service's own. */
  async function startPicker() {
    const { options } = props
    if (options.resourceType !== 'selectMembers') return
    logger.info({ message: '选人组件页面加载完成' })
    const { onConfirm, onCancel } = options.meta ?? {}
    confirm = debounceCall(result => onConfirm?.(result), betweenConfirms, true)
    cancel = debounceCall(() => onCancel?.(), betweenConfirms, true)
    const parameters = await (gathered ?? gather(options))
    gathered = undefined
    if (props.options !== options || !props.visible) return
    if (!isPageTrusted()) return logger.warn({ message: '选人页面不可信，未启动选人组件' })
    await host.value?.handleExecuteScript(bridge.start(parameters))
  }

  function onDomReady() {
    const { resourceType, meta = {} } = props.options
    const view = host.value?.getWebview()
    if (resourceType === 'selectMembers') {
      // who has begun a message meanwhile goes on writing, and who has closed the dialog where he was
      if (props.visible && !messageText.value && !isInField()) view?.focus()
      // the page may be closed by now
      view?.insertStyle('body { margin: 0 }').catch(() => {})
    }
    if (resourceType === 'scheduleEditor') {
      const text = JSON.stringify(JSON.stringify(meta))
      void host.value?.handleExecuteScript(`localStorage.setItem('init_data', ${text})`)
    }
  }

  return {
    foreignHost: computed(() => foreignHost(host.value?.address ?? '')),
    messageText,
    longestMessage,
    hideDialog,
    onMessage,
    startPicker,
    onDomReady,
    /** The picker answers with what is chosen now. */
    confirmChoice: () => void host.value?.handleExecuteScript('globalThis.selectInstance?.getDataEvent()'),
  }
}
