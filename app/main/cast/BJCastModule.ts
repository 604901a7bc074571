import { randomUUID } from 'node:crypto'
import { type CastEvent, type CastTarget, castEnded, sessionEndOf } from '#constant/screenCast'
import type { Logger } from '#main/types'
import { codecPreferences, sceneDefinitions } from './encoding'
import { NativeModule } from './NativeModule'
import { type ReceiverAbilities, probeReceiver } from './receiverProbe'

/** Flags of what the plug-in has come to. */
export const CastModuleState = {
  NONE: 0,
  PLUGIN_FOUND: 1,
  SDK_READY: 2,
  MIC_ALLOWED: 4,
  SCREEN_ALLOWED: 8,
  SESSION_STARTED: 16,
  SESSION_STOPPED: 32,
} as const
const { PLUGIN_FOUND, SDK_READY, MIC_ALLOWED, SCREEN_ALLOWED, SESSION_STARTED, SESSION_STOPPED } =
  CastModuleState

const castPort = 8190
const mostLostHeartbeats = 15
const notReady = -3
const heartbeatLost = -17

/** What a Mac refuses, as bits of what the plug-in reports. */
const refusals = [
  { bit: 1, flag: MIC_ALLOWED, code: -101, name: '麦克风', panel: 'showSecurityAndPrivacyMicrophonePanel' },
  {
    bit: 2,
    flag: SCREEN_ALLOWED,
    code: -102,
    name: '屏幕录制',
    panel: 'showSecurityAndPrivacyScreenCapturePanel',
  },
]

interface Surroundings {
  platform: NodeJS.Platform
  /** The plug-in. */
  file: string
  logFolder: string
  logger: Logger
  load(file: string): Promise<Record<string, unknown>>
  /** The window hears each outcome. */
  castCallback(event: CastEvent): void
  probe?: typeof probeReceiver
}

/** Shows this screen on a receiver in the same network, through the plug-in that can. */
export class BJCastModule extends NativeModule {
  private state = MIC_ALLOWED | SCREEN_ALLOWED
  private preparing: Promise<void> | undefined
  /** The newest request, from its probe to its end. Whatever an older one still tells is not for the window. */
  private session = ''
  private targetFt = 0
  private targetMaxResolution = 0

  constructor(private readonly around: Surroundings) {
    super(around.logger, around.load)
  }

  private has = (flag: number) => (this.state & flag) !== 0

  private change(added: number, removed = 0) {
    this.state = (this.state & ~removed) | added
    this.logger.info('BJCastModule 状态变更', { state: this.state })
  }

  initialize = (): Promise<void> =>
    (this.preparing ??= this.prepare().finally(() => {
      if (!this.has(SDK_READY)) this.preparing = undefined
    }))

  private async prepare() {
    this.logger.info('BJCastModule 开始准备投屏模块')
    this.change(PLUGIN_FOUND)
    if (await this.loadPluginFile(this.around.file)) this.initSdk()
  }

  private initSdk() {
    const { platform, logFolder, logger } = this.around
    const { bridgeAPIs } = this
    const scene = JSON.stringify(sceneDefinitions.scene_define[2])
    const settings = [3, 2, randomUUID(), scene, JSON.stringify(codecPreferences(platform))]

    bridgeAPIs.setLoglevel!(1, logFolder)
    if (platform === 'darwin') {
      bridgeAPIs.initBJSdk!(logFolder, 'korvane', ...settings)
      logger.info('BJCastModule 设置鉴权回调函数 (麦克风或屏幕录制)')
      bridgeAPIs.onSecurityAndPrivacyAccessDenied!(this.onAccessDenied)
    } else {
      bridgeAPIs.initCastCode!(0)
      bridgeAPIs.initBJSdk!(logFolder, 'korvane', '', ...settings)
    }
    if (platform === 'win32') {
      logger.info('BJCastModule 开启锁屏回调')
      bridgeAPIs.startListenScreenLockEvent!(() => {
        logger.info('BJCastModule 锁屏回调')
        this.stopAndNotifyWindow()
      })
    }
    bridgeAPIs.detectSessionHeartBeatLost!((count: number) => {
      if (count <= mostLostHeartbeats) return
      logger.warn('投屏:心跳丢失')
      this.end(heartbeatLost)
    })
    bridgeAPIs.detectSessionHeartbeatRecovered!(() => logger.info('投屏:心跳恢复'))
    this.change(SDK_READY)
    logger.info('BJCastModule 初始化完成成功')
  }

  /** One at a time: the first panel would lie below the second. */
  private onAccessDenied = (denied: number) => {
    const refusal = refusals.find(({ bit }) => denied & bit)
    if (!refusal) return
    const { flag, code, name, panel } = refusal
    this.change(0, flag)
    this.around.castCallback({ type: 'sessionEnd', code, msg: `${name}权限未开启` })
    this.logger.info(`BJCastModule 准备授权${name}权限`)
    this.bridgeAPIs[panel]!()
  }

  async start({ ip }: CastTarget): Promise<void> {
    this.logger.info('收到投屏指令', { ip })
    if (this.has(SESSION_STOPPED)) this.change(0, SESSION_STOPPED | SESSION_STARTED)
    else if (this.has(SESSION_STARTED)) return
    const session = randomUUID()
    this.session = session

    const { probe = probeReceiver } = this.around
    const [abilities] = await Promise.all([probe(ip), this.initialize()])
    if (this.session !== session || this.has(SESSION_STOPPED)) return
    if (!this.has(SDK_READY)) return this.end(notReady)
    if (abilities) this.logger.info('获取的投屏信息', { ...abilities })
    else this.logger.info('使用默认信息进行投屏')
    this.startCast(ip, session, abilities)
  }

  /** A receiver that kept silent gets what the last one could show. */
  private startCast(ip: string, session: string, abilities?: ReceiverAbilities) {
    this.targetFt = abilities?.ft ?? this.targetFt
    this.targetMaxResolution = abilities?.maxResolution ?? this.targetMaxResolution
    const { targetFt, targetMaxResolution, bridgeAPIs } = this
    this.logger.info('发起投屏', { ip, targetFt, targetMaxResolution })
    const ofThis =
      (run: (code: number) => void) =>
      (code: number): void =>
        void (this.session === session && run(code))

    bridgeAPIs.enableWeakNetwork!(true)
    bridgeAPIs.selectAudioDevice!(-4)
    bridgeAPIs.startBJCastSession!(
      ip,
      castPort,
      '',
      targetFt,
      targetMaxResolution,
      session,
      '',
      ofThis(code => this.end(code)),
      ofThis(result => this.onStarted(result)),
    )
  }

  private onStarted(result: number) {
    this.logger.info('BJCastModule 投屏状态信息的回调', { result })
    if (result !== 0) return this.end(result)
    this.change(SESSION_STARTED)
    this.around.castCallback({ type: 'success', data: 0 })
  }

  private end(code: number) {
    const event = sessionEndOf(code)
    this.session = ''
    this.stop()
    this.around.castCallback(event)
    this.logger.info(`BJCastModule ${event.msg}`, { code, reported: event.code })
  }

  stop(): void {
    this.logger.info('BJCastModule 准备停止投屏')
    this.bridgeAPIs.stopBJCastSession!()
    this.change(SESSION_STOPPED)
    this.logger.info('BJCastModule 已停止投屏')
  }

  /** The screen was locked. */
  stopAndNotifyWindow(): void {
    this.stop()
    this.around.castCallback({ type: 'error', code: 10, msg: castEnded })
  }

  destroy(): void {
    this.stop()
    this.logger.info('BJCastModule 准备销毁投屏')
    this.bridgeAPIs.destroyControlManager!()
    this.logger.info('BJCastModule 已销毁投屏')
  }
}
