/*
 * Holds the status of the meeting program together with its details. An update is stored first,
 * then goes to the listeners in this process with the whole state, and last to the page, which
 * gets the status alone and only while the manager is not silent.
 */
import { MEETING_STATUS, type MeetingStatus, type TencentCallbackRecord } from '#constant/meetings'
import type { Logger } from '#main/types'

interface Extra {
  errorMsg: string
  meetingId: string
  initProgress: number
  loginInfo: unknown
}
type State = { status: MeetingStatus } & Extra

/**
 * A function, because updates write into the object: a shared constant would carry old details
 * past a reset.
 */
const noExtra = (): Extra => ({ errorMsg: '', meetingId: '', initProgress: 0, loginInfo: null })

/** What the meeting provider's program is doing. The main page hears of each change, unless it happens silently. */
export class MeetingStateManager {
  currentState: MeetingStatus = MEETING_STATUS.IDLE
  private stateExtra = noExtra()
  private readonly listeners = new Set<(state: State) => void>()
  private _silent = false

  constructor(
    private readonly tell: (record: TencentCallbackRecord) => void,
    private readonly logger: Logger,
  ) {}

  get silent(): boolean {
    return this._silent
  }

  set silent(on: boolean) {
    if (on === this._silent) return
    this._silent = on
    // After switching to silent this tells nothing. After switching back it tells the present
    // status, which makes up for changes that were held back.
    this.broadcastToRenderers()
  }

  getState = (): State => ({ status: this.currentState, ...this.stateExtra })

  updateState(state: MeetingStatus, extra: Partial<Extra> = {}): void {
    this.currentState = state
    this.logger.info('更新会议状态', { newStatus: state })
    // Details that are not given keep their earlier values.
    Object.assign(this.stateExtra, extra)
    for (const listener of this.listeners) listener(this.getState())
    this.broadcastToRenderers()
  }

  resetState(): void {
    this.currentState = MEETING_STATUS.IDLE
    this.stateExtra = noExtra()
    this.broadcastToRenderers()
  }

  /** The listener hears the present state at once. What is returned ends it. */
  onStateChange(listener: (state: State) => void): () => void {
    // A set: the same function added twice is called once for an update, and either returned
    // function ends it.
    this.listeners.add(listener)
    listener(this.getState())
    return () => this.listeners.delete(listener)
  }

  private broadcastToRenderers() {
    if (!this._silent) this.tell({ func: 'OnMeetingStateChange', result: this.currentState })
  }
}
