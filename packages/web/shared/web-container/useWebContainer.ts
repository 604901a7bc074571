import { type Ref, computed, onActivated, onBeforeUnmount, onDeactivated, onMounted, ref, watch } from 'vue'
import type { GuestEvents, GuestView } from '#constant/pageRuntime'
import { appConfig, envFlags } from '#common/appConfig'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { askShell, bridge, hearShell } from '#common/shell'
import { decodeUriFully } from '#common/text'
import { isTrustedPage } from '#http'
import { withoutQuery } from '#http/address'
import { letIn } from '#http/admission'
import { clientCertify } from '#http/clientCertify'
import { isServiceAddress } from '#http/domains'
import { buildSsoUrl, isSsoAddress } from '#http/ssoUrl'
import { useCommonStore } from '#web/base/store/common'
import { useUserStore } from '#web/base/store/user'
import { guestAgent } from './guestAgent'
import { type PageTalkEvents, createPageTalk } from './pageTalk'
import { themeScript } from './themeScript'
import { useComeback } from './useComeback'
import { useCover } from './useCover'
import { hostedViews, mayHoldText } from './writtenTexts'

export interface WebContainerProps {
  src?: string
  /** In place of the page's own user agent. */
  specifiedUA?: string
  /** The session whose cookies and storage the page has. */
  partition?: string
  /** Gives the page the tenant's style sheet. */
  injectTheme?: boolean
  /** Finds the address to load again, where `src` cannot be signed on anew by itself. */
  renew?: () => Promise<string>
  /** Called when the hosted page closes itself. */
  close?: () => void
  /** Goes with every window that the page wants to open. */
  windowOpenArgs?: { refererPage?: string; component?: string; tenantId?: string }
  /** Covers the view while it loads, in place of the moving dots. */
  loadingImg?: string
  /** The page is signed in as the client is. */
  syncCookies?: boolean
  loadingType?: string
  /** A click in the hosted page counts as one in this page, which closes menus. */
  addClickListener?: boolean
}

export interface WebContainerEvents extends PageTalkEvents {
  mounted: [place: { url?: string }]
  domReady: []
  loadingHide: []
  didFinishLoad: []
  didFailedLoad: []
}

type Emit = <Name extends keyof WebContainerEvents>(event: Name, ...values: WebContainerEvents[Name]) => void
type Props = WebContainerProps & Required<Pick<WebContainerProps, 'injectTheme' | 'syncCookies'>>

const replacedLoad = -3
/** Of a step to the answer of a form, which was not to be kept. */
const unkeptAnswer = -400

/** How the first page of a new view begins. One that somebody empties bears no mark. */
const firstPage = 'about:blank#'
/** A page that steps back as soon as it comes means it. */
const shortestVisit = 1000

/** Whose menu was opened last, of all views. */
const lastMenu = { end: () => {} }

/** Hosts a page of the service in a web view of its own session, inside `place`. */
export function useWebContainer(props: Props, emit: Emit, place: Ref<HTMLElement | null>) {
  const common = useCommonStore()
  const user = useUserStore()
  const address = ref('')
  const webPartition = props.partition || 'persist:webview'
  const currentTenantId = computed(() => user.userInfo.tenant_id ?? '')
  const themeLink = computed(() => user.userSetting.themeLink ?? '')
  let guest: GuestView | undefined
  let isReady = false
  const opening = newestRequest()

  /** The empty page of a new view ends its load, too. */
  let isAsked = false
  const cover = useCover(() => emit('loadingHide'))
  const { loading } = cover
  const comeback = useComeback({
    evaluate: async script => guest?.evaluate(script),
    reload,
    failed() {
      cover.hide()
      emit('didFailedLoad')
    },
  })
  const { isErrorPage, wantsForm, askForForm, showFailure } = comeback
  /** Where the page that was asked for ended up. */
  let beginning = ''

  /** The user of the last session is a stranger to the service's pages until that has let him in. */
  async function isLetIn(address: string, isWanted: () => boolean) {
    if (!isTrustedPage(address)) return true
    try {
      await letIn(address)
      return true
    } catch {
      // what lies on this computer can be shown all the same
      if (!isServiceAddress(address)) return true
      if (isWanted()) showFailure()
      return false
    }
  }

  async function loadURL(address = props.src) {
    cover.show()
    comeback.begin()
    beginning = ''
    if (!address) return
    const isWanted = opening.begin()
    const targetUrl = withoutQuery(address)
    if (!(await isLetIn(address, isWanted))) return
    if (props.syncCookies) {
      await askShell('sync-cookies-to-partition', { partition: webPartition }).catch((error: unknown) =>
        logger.error({ message: '同步cookie失败', extra: { error } }),
      )
    }
    if (!guest) return logger.info({ message: 'webview组件被销毁,无法刷新', extra: { targetUrl } })
    if (!isWanted()) return
    logger.info({ message: 'webview加载页面', extra: { targetUrl } })
    isErrorPage.value = false
    if (!isAsked) cover.hideWhenLate()
    isAsked = true
    // It names the language, which may have changed.
    guest.load(clientCertify.renewAddress(address), { userAgent: userAgent() })
  }

  /** The address to load again. Its sign-in token may have run out, so it gets a new one. */
  async function getSSOUrl() {
    if (props.renew) return props.renew()
    const address = props.src ?? ''
    if (!isSsoAddress(address)) return address
    const target = decodeUriFully(address).split('service=').at(-1) ?? ''
    return buildSsoUrl({ url: target, tenant_id: currentTenantId.value })
  }

  async function reload() {
    loading.value = true
    await loadURL(await getSSOUrl())
  }

  /** Leads from whatever was opened within the page back to its beginning. */
  async function goHome(isAway = address.value !== beginning, load: () => unknown = reload) {
    // somebody who presses an entry again may do so because nothing moves
    guest?.wake()
    if (loading.value || !isAway) return
    if (await mayHoldText(guest)) return
    await load()
  }

  async function handleExecuteScript(script: string) {
    // what fails in there is the page's own affair
    if (script) await guest?.evaluate(script).catch(() => {})
  }

  const injectTheme = () => {
    if (props.injectTheme && themeLink.value) void handleExecuteScript(themeScript(themeLink.value))
  }

  async function listenWindowOpen() {
    const id = await guest?.id
    if (id === undefined) return
    await askShell('listen-window-open', {
      id,
      partition: webPartition,
      userAgent: props.specifiedUA ? userAgent() : '',
      zoomFactor: user.userSetting.zoomFactor,
      ...props.windowOpenArgs,
      tenantId: props.windowOpenArgs?.tenantId || currentTenantId.value,
    })
  }

  const userAgent = () =>
    guestAgent({
      specified: props.specifiedUA,
      own: navigator.userAgent,
      version: appConfig.version,
      locale: common.language.alias || 'zh_CN',
      syncCookies: props.syncCookies,
      isPrivate: envFlags.privateStage,
    })

  function onDomReady() {
    emit('domReady')
    injectTheme()
    logger.info({ message: '触发domReady', extra: { domReady: isReady } })
    if (isReady) return
    isReady = true
    void listenWindowOpen()
  }

  function onLoaded() {
    if (!isAsked) return
    cover.hide()
    if (isErrorPage.value) return
    beginning ||= address.value
    logger.info({ message: 'webview加载完成：onDidFinishLoad' })
    emit('didFinishLoad')
    void comeback.lookForService()
  }

  function onFailed({ code, description, url, mainFrame }: GuestEvents['failed'][0]) {
    logger.warn({
      message: 'webview加载失败',
      extra: {
        errorCode: code,
        errorDescription: description,
        isMainFrame: mainFrame,
        validatedURL: withoutQuery(url),
      },
    })
    if (code === replacedLoad || !mainFrame) return
    if (code === unkeptAnswer) askForForm()
    else showFailure()
  }

  /** Since when there has been a page. */
  let shownSince = Infinity

  /** Only pages that can be had tell it: the user went back, or the browser's own next try came through. */
  function onNavigated({ url }: GuestEvents['navigated'][0]) {
    const isBeginning = url.startsWith(firstPage)
    // the page stepped back beyond its own: from here nothing leads on
    if (isBeginning && performance.now() - shownSince > shortestVisit) {
      shownSince = Infinity
      return void reload()
    }
    if (!isBeginning) shownSince = Math.min(shownSince, performance.now())
    address.value = url
    if (isAsked) cover.pageIsThere()
    comeback.hasPage()
  }

  function onCrashed() {
    logger.error({ message: 'webview进程崩溃', extra: { url: withoutQuery(guest?.url ?? '') } })
    comeback.afterCrash()
  }

  const talk = createPageTalk({
    guest: () => guest,
    tell: {
      message: record => emit('message', record),
      cmd: command => emit('cmd', command),
      webLoaded: command => emit('webLoaded', command),
    },
    view: {
      webPartition,
      get userAgent() {
        return props.specifiedUA ? userAgent() : ''
      },
      get windowOpenArgs() {
        return props.windowOpenArgs
      },
    },
  })

  function onMessage(channel: string, record: unknown, source?: unknown) {
    if (channel !== 'webview-click') return talk.hear(channel, record, source)
    // what the client shows in answer, the user has asked for
    dispatchEvent(new Event(channel))
    if (props.addClickListener) document.body.click()
  }

  let endOwnMenu = () => {}
  async function onClearedCache() {
    const id = await guest?.id
    if (props.syncCookies && id !== undefined) await askShell('sync-cookies', { id }).catch(() => {})
    await reload()
  }

  async function onContextMenu(menu: GuestEvents['contextMenu'][0]) {
    const id = await guest?.id
    if (id === undefined) return
    // only the view whose menu was opened last is loaded anew
    lastMenu.end()
    lastMenu.end = endOwnMenu = hearShell({ 'deep-clear-cache': onClearedCache })
    const { x, y, mediaType, selection, editable } = menu
    await askShell('open-context-menu', {
      id,
      partition: webPartition,
      x,
      y,
      mediaType,
      canCopy: !!selection,
      canPaste: editable,
    })
  }

  function open() {
    const guests = bridge()
    if (!guests || !place.value) return
    guest = guests.createGuest({ partition: webPartition, userAgent: userAgent() })
    guest.on('domReady', onDomReady)
    guest.on('loaded', onLoaded)
    guest.on('failed', onFailed)
    guest.on('navigated', onNavigated)
    guest.on('crashed', onCrashed)
    guest.on('stopped', () => isAsked && cover.hideSoon())
    guest.on('message', onMessage)
    guest.on('contextMenu', onContextMenu)
    guest.on('close', () => props.close?.())
    const { element } = guest
    guest.on(
      'unusedKey',
      key => void element.dispatchEvent(new KeyboardEvent('keydown', { ...key, bubbles: true })),
    )
    place.value.append(element)
    hostedViews.add(guest)
  }

  function end() {
    cover.end()
    comeback.end()
    endOwnMenu()
    if (guest) hostedViews.delete(guest)
    guest?.element.remove()
    guest = undefined
    isReady = isAsked = false
    shownSince = Infinity
  }

  onMounted(() => {
    open()
    if (guest) void loadURL()
    emit('mounted', { url: props.src })
  })
  onBeforeUnmount(end)

  // a web view ends when it leaves the document with a screen that is kept
  onDeactivated(end)
  onActivated(() => {
    if (guest) return
    open()
    void reload()
  })

  watch(
    () => props.src,
    () => void loadURL(),
  )
  watch(themeLink, address => props.injectTheme && void handleExecuteScript(themeScript(address)))
  watch(currentTenantId, () => isReady && listenWindowOpen())
  watch(
    () => common.onLine,
    online => {
      logger.info({ message: 'webview网络发生变化', extra: { online } })
      if (!online || !guest) return
      const isPortal = guest.url.includes('portal/customPage/portal.html')
      if (isErrorPage.value || isPortal) void reload()
    },
  )

  return {
    hostedPage: talk.hostedPage,
    loading,
    isErrorPage,
    wantsForm,
    /** Of the page that is shown. */
    address,
    loadURL,
    reload,
    goHome,
    /** The page as it stands in the view, in the language of now. */
    reloadPage: () => guest?.reload({ userAgent: userAgent() }),
    getSSOUrl,
    handleExecuteScript,
    postMessage: talk.postMessage,
    callbackValue: talk.callbackValue,
    getWebview: () => guest,
    goBack: () => guest?.canGoBack && guest.back(),
    goForward: () => guest?.canGoForward && guest.forward(),
  }
}
