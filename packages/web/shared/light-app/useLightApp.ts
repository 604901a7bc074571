import { type Ref, computed, onBeforeUnmount, onMounted, ref, shallowRef, toRaw, watch } from 'vue'
import { useRouter } from 'vue-router'
import { errorText } from '#constant/errorText'
import type { LightAppHost } from '#common/hostedPages'
import { assistantIdOf } from '#common/ids'
import { fieldsOf, textOf } from '#common/json'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import type { Attributes } from '#common/records'
import { bridge } from '#common/shell'
import { untilAnswered } from '#http/untilAnswered'
import { isTrustedPage } from '#http'
import { isInField, isPageCovered, useBusEvents, useOutsideClick, useUserStore } from '#web/base'
import type { HostCommand } from '../web-container/pageTalk'
import type WebContainer from '../web-container/WebContainer.vue'
import { runAppCommand } from './appCommands'
import { appInfoOf, startScript } from './appInfo'
import { type Answer, runBaseCommand, trustedCommands } from './baseCommands'
import { type LightAppBootInfo, bootLightApp, checkLightAppUpdate, lightAppLog } from './resources'
import { askScript, writeScript } from './questions'
import { useWhenSeen } from './whenSeen'

export interface LightAppProps {
  /** The assistant's conversation that it shows. */
  id?: string
  /** Which app. */
  sourceId?: string
  param?: Attributes
  /** What the user himself asks the assistant. What `msg` of `param` says, others may have written. */
  question?: string
  /** "slide": over the screen; "chat": a part of it. */
  openType?: string
  /** Lengths of CSS. */
  width?: string
  height?: string
  tenantId?: string
  /** Shown in place of an app of the service. */
  webUrl?: string
  partition?: string
}

type Props = Required<LightAppProps>

/** So long a stored app waits for a newer one; what comes later is for the next opening. */
const patience = 300
/** The app is there a little after its page. */
const beforeMessage = 1000

async function newestOf(sourceId: string): Promise<LightAppBootInfo> {
  const stored = await bootLightApp(sourceId)
  if (stored.type !== 'local') return stored
  const update = checkLightAppUpdate(sourceId).catch((error: unknown) => {
    lightAppLog('检查更新失败', error)
    return false as const
  })
  const late = new Promise<false>(done => setTimeout(done, patience, false))
  return (await Promise.race([update, late])) || stored
}

/** A small web app of the service in a panel: starts it, hands it what it needs, and answers it. */
export function useLightApp(
  props: Props,
  { view, panel }: { view: Ref<InstanceType<typeof WebContainer> | null>; panel: Ref<HTMLElement | null> },
  close: () => void,
) {
  const user = useUserStore()
  const router = useRouter()
  const loading = ref(true)
  const bootInfo = shallowRef<LightAppBootInfo>({ url: '' })
  const errorInfo = ref('')
  const pointerEvents = ref(true)
  const timers = new Set<ReturnType<typeof setTimeout>>()
  const sentWith = new WeakSet<object>()
  const tenantId = props.tenantId || textOf(props.param.tenantId)
  const partition = props.partition || (tenantId && `persist:${tenantId}`)

  /** Who has just opened it goes on typing there, unless he has begun elsewhere meanwhile. */
  let isNew = true
  const onInput = () => void (isNew = false)

  const page = () => view.value?.hostedPage
  /** Asked each time: another page may have taken the place of the app. */
  const isTrusted = () => isTrustedPage(page()?.address() ?? '')

  const host: LightAppHost = {
    /** Not every opener names the conversation; the app finds it by its assistant. */
    get id() {
      const { sysid, staffId } = props.param
      return props.id || textOf(sysid) || (staffId ? assistantIdOf(textOf(staffId)) : '')
    },
    get param() {
      return props.param
    },
    sendDataBySubscribeEvent: message => void view.value?.postMessage(message),
    whenSeen: useWhenSeen(panel),
  }

  const booting = newestRequest()

  /** An app that cannot be had yet comes when it can. */
  function boot() {
    errorInfo.value = ''
    if (props.webUrl) return void (bootInfo.value = { url: props.webUrl, type: 'remote' })
    loading.value = true
    const isWanted = booting.begin()
    const hear = {
      success(info: LightAppBootInfo) {
        if (!isWanted()) return
        errorInfo.value = ''
        loading.value = true
        bootInfo.value = info
      },
      error(error: unknown) {
        logger.error({ message: '轻应用启动失败', extra: { sourceId: props.sourceId, error } })
        errorInfo.value = errorText(error)
        loading.value = false
      },
    }
    untilAnswered(({ success, error }) => void newestOf(props.sourceId).then(success, error), hear, {
      event: '轻应用',
      isWanted,
    })
  }

  async function onDomReady() {
    const info = bootInfo.value
    const context = await bridge()?.context.getContextData()
    loading.value = false
    if (!isPageCovered() && (!isInField() || isNew)) view.value?.getWebview()?.focus()
    isNew = false
    const { sourceId, param } = props
    const { userInfo } = user
    const start = { sourceId, param, bootInfo: info, userInfo, ...(isTrusted() && { context }) }
    await view.value?.handleExecuteScript(startScript(appInfoOf(start)))
  }

  /** What the opener wants to say to the app, once. The user sends what is not his own. */
  function sendMessage() {
    const param = toRaw(props.param)
    const { question } = props
    const given = textOf(param.msg)
    if (!question && !given) return
    const timer = setTimeout(() => {
      // a page that loads again asks for it when it is there
      if (loading.value || sentWith.has(param) || param !== toRaw(props.param)) return
      sentWith.add(param)
      void view.value?.handleExecuteScript(question ? askScript(question) : writeScript(given))
    }, beforeMessage)
    timers.add(timer)
  }

  function onLoaded() {
    loading.value = false
    sendMessage()
  }

  async function answer(event: string, data: unknown): Promise<Answer> {
    const source = page()
    if (!source) return { error: '页面已关闭' }
    const isDeep = event === 'send-message' || Object.hasOwn(trustedCommands, event)
    if (isDeep && !isTrusted()) {
      logger.warn({ message: '拒绝网页使用客户端命令', extra: { event } })
      return { error: `该页面无权使用 ${event}` }
    }
    return event === 'send-message'
      ? runAppCommand(fieldsOf(data), host)
      : runBaseCommand(event, data, { page: source, close })
  }

  async function handleCMD({ event, data, messageId }: HostCommand) {
    const outcome = await answer(textOf(event), data).catch((error: unknown) => ({ error: String(error) }))
    page()?.callbackValue(messageId, outcome)
  }

  async function relay(event: string, data: unknown) {
    if (!isTrusted()) return
    const { relays } = await import('./secretary/relays')
    if (Object.hasOwn(relays, event)) await relays[event]!(host, data)
  }
  const onRelay = ({ event, data }: { event: string; data: unknown }) =>
    void relay(event, data).catch((error: unknown) =>
      logger.error({ message: '轻应用消息转发失败', extra: { event, error } }),
    )

  if (props.sourceId === 'secretary') {
    useBusEvents({
      onSecretaryMessages: onRelay,
      onUrgentBedingMsg: onRelay,
      messageContentDownloaded(change) {
        const id = change.changedMsg.oppositeId
        if (id === host.id) return onRelay({ event: 'onSecretaryMessageLargeTextUpdate', data: change })
        logger.info({ message: '待更新的大文本消息更新与当前Sekretta无关', extra: { id } })
      },
    })
  }
  useBusEvents({
    switchWebviewEvents: on => void (pointerEvents.value = !on),
    onSpaceChanged() {
      const { id, type } = router.currentRoute.value.params
      if (textOf(id).includes('ipa') && type === 'pubaccount') void router.replace('/main/im/0/0/0')
    },
    /** The same agent may be open on another page, too. */
    onSendMessageToAgent(message) {
      const isShown = panel.value?.checkVisibility({ visibilityProperty: true })
      if (isShown) host.sendDataBySubscribeEvent(message)
    },
    onRefreshAgentMessage() {
      // what the opener has to say waits for the new page
      loading.value = true
      void view.value?.reload()
    },
  })

  useOutsideClick(
    ['light-app'],
    // a click inside the app arrives as one on the page's body
    ({ target }) => target === document.body || props.param.scene === 'secretary' || close(),
    { capture: true },
  )

  watch(
    () => ({ ...user.userInfo }),
    userInfo => {
      if (isTrusted()) host.sendDataBySubscribeEvent({ type: 'onKorvaneContextChange', data: { userInfo } })
    },
  )
  watch(
    () => toRaw(props.param),
    () => loading.value || sendMessage(),
  )
  onMounted(() => {
    document.addEventListener('input', onInput, true)
    boot()
  })
  onBeforeUnmount(() => {
    document.removeEventListener('input', onInput, true)
    timers.forEach(clearTimeout)
    booting.drop()
    close()
  })

  return {
    loading,
    bootInfo,
    errorInfo,
    partition,
    pointerEvents: computed(() => (pointerEvents.value ? 'auto' : 'none')),
    boot,
    onDomReady,
    onLoaded,
    /** The view says so itself, and loads again. */
    onFailed: () => void (loading.value = false),
    handleCMD,
    /** As the page stands in the view. */
    reload: () => view.value?.reloadPage(),
    /** From its address, signed on anew. */
    reloadAddress: () => view.value?.reload(),
  }
}
