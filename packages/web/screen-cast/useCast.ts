/*
 * Runs the cast window: it takes a code from the user or from another program's request, finds the
 * way the code leads and starts, follows and ends the cast. Four digits go through `findReceiver`
 * to `bijieCast`, six letters to the rooms. For a receiver, starting does not yet mean casting:
 * `castCallback` sets `isCasting` once the casting program reports success. `disabled` spans the
 * time between, and `newestStart` lets a late answer notice that it is outdated. Timers and shell
 * listeners end with the effect scope.
 */
import { computed, nextTick, onScopeDispose, ref, watch } from 'vue'
import { envFlags } from '#common/appConfig'
import { logger } from '#common/logger'
import { lang } from '#common/language'
import { askShell, bridge, hearShell } from '#common/shell'
import type { UserInfo } from '#common/userInfo'
import type { CastRequest } from '#constant/meetings'
import type { CastEvent } from '#constant/screenCast'
import { mergeApiDomains } from '#http/domains'
import { comeForward, useUserStore } from '#web/base'
import { bijieCast } from './bijieCast'
import { CastRoute, formatCastCode, getCastRoute, isValidCastCode, stripCastCode } from './castCode'
import { findReceiver } from './findReceiver'
import { ensureScreenAccess } from './screenAccess'
import { useFloatBox } from './useFloatBox'
import { useRooms } from './useRooms'

const autoStartPause = 800
const autoFloatPause = 500
const leavesFullScreen = 300

/** Tells the main window. */
const report = (type: 'casting' | 'newMsgIgnoreInCasting', body: object) =>
  askShell('emit-main', {
    event: 'renders-msg-tranlate',
    data: { target: 'mainWin', origin: 'castWin', type, router: 'main', body },
  })

/** The cast of this screen: its code, its way there, and what comes of it. */
export function useCast() {
  const user = useUserStore()
  const userInfo = computed(() => user.userInfo as NonNullable<CastRequest['userInfo']>)

  const deviceCode = ref('')
  const hintTxt = ref('')
  /** A start or a stop is under way. */
  const disabled = ref(false)
  const isCasting = ref(false)
  const showTip = ref(false)
  const castRouteType = ref<CastRoute | ''>('')
  /** The program that waits for an answer to the newest request. */
  let requestId: string | undefined
  /** The window has been told what it is for. */
  let isKnown = false
  // Set by a request that starts by itself; such a cast shrinks to the floating box soon after its
  // start.
  let isAutoStart = false
  let autoStartTimer: ReturnType<typeof setTimeout> | undefined
  let autoFloatTimer: ReturnType<typeof setTimeout> | undefined
  /** Another start, or a stop, has come since. */
  let newestStart = 0

  const floatBox = useFloatBox()
  const rooms = useRooms({
    tenantId: () => userInfo.value.tenant_id ?? '',
    // The room takes over from here: the window hides, and `disabled` stays set until the room is
    // left.
    onStarted() {
      isCasting.value = false
      hintTxt.value = ''
      disabled.value = true
      answerProgram({ ok: true })
      void askShell('win-hide')
    },
    onFailed: refuse,
    onLeft: () => void (disabled.value = false),
  })

  // As long as no rooms are known, codes are held to digits: `abc def` becomes empty, `6 8-8 7`
  // becomes `6887`.
  const codeRoute = () => (rooms.hasTencentMeeting.value ? undefined : CastRoute.BIJIE)
  const isRightCode = computed(() => isValidCastCode(deviceCode.value))

  function answerProgram(result: { ok: boolean; error?: string }) {
    // Without an id the start came from the user, and no program waits.
    if (requestId) void askShell('cli-command-result', { ...result, requestId })
  }
  function refuse(warning: string) {
    hintTxt.value = lang(warning)
    disabled.value = false
    answerProgram({ ok: false, error: hintTxt.value })
  }

  // The text as it was entered. `deviceCode` may have lost its letters, so reformatting has to
  // begin from this.
  let given = ''
  function enterCode(text: string) {
    given = text
    hintTxt.value = ''
    deviceCode.value = formatCastCode(text, codeRoute())
  }

  // letters count only once it is known that there are rooms
  watch(rooms.hasTencentMeeting, () => {
    // A running cast keeps the code it was started with.
    if (!isCasting.value) deviceCode.value = formatCastCode(given, codeRoute())
  })

  function clearTimers() {
    clearTimeout(autoStartTimer)
    clearTimeout(autoFloatTimer)
  }

  async function startCast() {
    // Each start takes a number; once a later start or a stop has raised the counter, this one is
    // over.
    const turn = ++newestStart
    const isOver = () => turn !== newestStart
    if (!(await ensureScreenAccess())) return void (disabled.value = false)
    const code = stripCastCode(deviceCode.value)
    const route = getCastRoute(code)
    logger.info({ message: '执行startCast', extra: { code } })
    if (!route) return refuse('输入错误')
    if (route === CastRoute.BIJIE && envFlags.ohos) return refuse('鸿蒙系统暂不支持必捷投屏')
    disabled.value = true
    castRouteType.value = route
    if (route === CastRoute.TENCENT) {
      const isCastingToRoom = await rooms.startRoomsCast(code).catch(() => false)
      // Stays disabled if the room cast is under way; a failed one counts as false and frees the
      // button.
      return void (disabled.value = Boolean(isCastingToRoom))
    }

    const found = await findReceiver(code, userInfo.value)
    // The search may take long. A stop or another start in the meantime must not be followed by a
    // cast to this receiver.
    if (isOver()) return
    if ('warning' in found) return refuse(found.warning)
    void bijieCast.start({ ip: found.ip, port: '', pin: '' })
    hintTxt.value = ''
    clearTimeout(autoFloatTimer)
    // The flag is read when the time is up, not when the timer is set, and is then used up, so a
    // later start by hand does not shrink the window.
    autoFloatTimer = setTimeout(() => {
      if (isAutoStart) void floatBox.setFloatIcon()
      isAutoStart = false
    }, autoFloatPause)
  }

  /** The code of a room waits until it is known that there are rooms: its letters would be missing. */
  async function autoStart() {
    // Remembers the state before waiting: a new request changes the timer, a start or stop changes
    // the number, and either one makes this start obsolete.
    const [timer, turn] = [autoStartTimer, newestStart]
    // Reads the raw text without a route, since `deviceCode` may still be empty for a code of
    // letters.
    if (getCastRoute(formatCastCode(given)) === CastRoute.TENCENT) {
      await rooms.rightsKnown()
      // Gives the watcher on `hasTencentMeeting` time to put the letters back into `deviceCode`,
      // which `startCast` reads.
      await nextTick()
      if (timer !== autoStartTimer || turn !== newestStart) return
    }
    await startCast()
  }

  function stopCast() {
    // Makes a search that is still running drop its result.
    newestStart++
    clearTimers()
    if (!envFlags.ohos) void bijieCast.stop()
    void askShell('tencent-unIniteSDK')
    isCasting.value = false
    disabled.value = false
    void floatBox.handleCloseFloatIcon()
  }

  async function castClick() {
    hintTxt.value = ''
    if (isCasting.value) return stopCast()
    if (disabled.value) return
    // Set before anything is awaited, so that a second click cannot begin another start;
    // `startCast` or `refuse` clears it where the start fails.
    disabled.value = true
    if (isRightCode.value) await startCast()
    else refuse('输入错误')
  }

  function castCallback(event: CastEvent) {
    logger.info({ message: '投屏数据回调', extra: { ...event } })
    disabled.value = false
    if (event.type === 'success') {
      isCasting.value = true
      return answerProgram({ ok: true })
    }
    isCasting.value = false
    void floatBox.handleCloseFloatIcon()
    // The window may be a floating box or behind others when the cast ends, so it is brought back
    // for the user to see why.
    void comeForward()
    if (event.type === 'sessionEnd') refuse(event.msg)
    else deviceCode.value = ''
  }

  /** The end of the window: there is nothing left to come back to. */
  async function bjStopAndDestroy() {
    clearTimers()
    // Hiding comes first, so the window is gone from sight while the casting program is being
    // ended; closing waits for that.
    await askShell('win-hide')
    if (!envFlags.ohos) await bijieCast.destroy()
    await askShell('win-close')
  }
  function destroyCast() {
    clearTimers()
    // Closing the window during a cast only shrinks it, and the cast goes on.
    return isCasting.value ? floatBox.setFloatIcon() : bjStopAndDestroy()
  }

  /** A start that is under way keeps its code unless another comes, and a new window what was typed before it knew. */
  function takeRequest({ code = '', isAuto, isTip, requestId: asked }: CastRequest) {
    // Covers a start towards a receiver; one towards a room does not hold up a request without a
    // code.
    const isBusy = disabled.value && castRouteType.value === CastRoute.BIJIE
    if (isCasting.value || (isBusy && !code)) {
      // Answers with the id of this request, because `requestId` still belongs to the one that is
      // running.
      if (asked) void askShell('cli-command-result', { ok: false, error: lang('投屏中'), requestId: asked })
      return
    }
    // An empty code clears the field only in a window that has had a request before; in a new one
    // the user's typing stays.
    if (code || isKnown) enterCode(code)
    isKnown = true
    isAutoStart = Number(isAuto) === 1
    showTip.value = Number(isTip) === 1
    requestId = asked
    // The newest request decides: a start planned by an earlier one is dropped, even if this one
    // does not start by itself.
    clearTimeout(autoStartTimer)
    if (isAutoStart) autoStartTimer = setTimeout(() => void autoStart(), autoStartPause)
  }

  async function onReceive(data: unknown) {
    const request = (data ?? {}) as CastRequest
    // A stop carries nothing else of use, so user data and code stay as they are.
    if (request.stop) return stopCast()
    // A failure to read the context counts as no context, and the request is still taken.
    const context = await bridge()
      ?.context.getContextData()
      .catch(() => undefined)
    if (context?.apiDomains) mergeApiDomains(context.apiDomains)
    // Has to come before the request and the rooms, which read the user's token and tenant from
    // the store.
    user.update_userinfo({ userInfo: (request.userInfo ?? {}) as UserInfo })
    takeRequest(request)
    void rooms.handleRooms()
    await floatBox.handleCloseFloatIcon()
    await askShell('win-show')
  }

  async function winHide() {
    // A full-screen window on a Mac leaves that state first and is hidden after a pause of 300 ms.
    if (envFlags.macos && (await askShell('win-isFullScreen'))) {
      await askShell('win-setFullScreen', { flag: false })
      setTimeout(() => void askShell('win-hide'), leavesFullScreen)
    } else await askShell('win-hide')
  }

  function setIgnoreMsgRemind() {
    const newMsgIgnoreInCasting = !userInfo.value.newMsgIgnoreInCasting
    user.update_userinfo({ userInfo: { ...userInfo.value, newMsgIgnoreInCasting } as UserInfo })
    void report('newMsgIgnoreInCasting', { newMsgIgnoreInCasting })
  }

  watch(isCasting, casting => void report('casting', { casting }))

  const ends = [
    hearShell({
      'dataSync.webPageInfo': data => void onReceive(data),
      'dataSync.tencentData': rooms.onTencentData,
      'win-blur': () => void (isCasting.value && !floatBox.showFloatIcon.value && floatBox.setFloatIcon()),
      'win-moved': ({ bounds }) => floatBox.onMoved(bounds),
      'win-stopAndDestroy': () => void bjStopAndDestroy(),
      ...(!envFlags.ohos && { 'bjcast-stopAndNotifyWindow': () => void bijieCast.stopAndNotifyWindow() }),
    }),
  ]
  // On this one platform the casting program is not used, so it is neither initialized, stopped
  // nor destroyed there, and `startCast` refuses its codes.
  if (!envFlags.ohos) ends.push(bijieCast.initialize(castCallback))
  onScopeDispose(() => {
    clearTimers()
    ends.forEach(end => end())
  })

  return {
    ...rooms,
    showFloatIcon: floatBox.showFloatIcon,
    handleCloseFloatIcon: floatBox.handleCloseFloatIcon,
    userInfo,
    deviceCode,
    enterCode,
    isRightCode,
    hintTxt,
    disabled,
    isCasting,
    showTip,
    castRouteType,
    castClick,
    destroyCast,
    winHide,
    setIgnoreMsgRemind,
    // Confirming never ends a running cast, which `castClick` alone would do.
    handleConfirm: () => void (isCasting.value || castClick()),
    // Cancelling ends a running cast but keeps the window; without a cast it closes the window.
    handleCancel: () => void (isCasting.value ? stopCast() : destroyCast()),
  }
}
