/*
 * A desktop that keeps in memory what would otherwise reach the system, so that tests can look at
 * it and play the user. Dialogs, trays, notices, keys and opened files end up on the `Stage`; in
 * the other direction, the stage hands out prepared answers, calls the listeners of keys and emits
 * through the desktop's screens and power. Both hold each other: the desktop creates the stage
 * first and builds the parts that need it around it.
 */
import { releasable } from '#runtime/desktop/releasable'
import { join } from 'node:path'
import { CommonApplication } from '#runtime/desktop/application'
import { createVault, keyInFile } from '#runtime/desktop/keyFile'
import { tellDisplayChanges } from '#runtime/desktop/displayChanges'
import { keysName, parseKeys } from '#runtime/desktop/keys'
import { packageSignature } from '#runtime/desktop/linux/packageSignature'
import { createUsageSampler } from '#runtime/desktop/processUsage'
import { Emitter } from '#runtime/emitter'
import type {
  Clipboard,
  Desktop,
  Dialogs,
  Display,
  MenuItem,
  Notice,
  Notifications,
  Point,
  Power,
  ScreenSource,
  Shortcuts,
  Tray,
  Trays,
} from '#runtime/types'

/**
 * A union with one member for each kind of dialog, so that `kind` decides the type of `options`.
 */
type DialogOptions = {
  [Kind in keyof Dialogs]: { kind: Kind; options: Parameters<Dialogs[Kind]>[0] }
}[keyof Dialogs]
type TrayEvents = { click: [Point]; doubleClick: [Point]; rightClick: [Point]; menu: [id: string] }
type ScreenEvents = { added: [Display]; removed: [Display]; changed: [Display] }
type PowerEvent = 'suspend' | 'resume' | 'lock' | 'unlock' | 'mains' | 'battery' | 'shutdown'
type PowerEvents = Record<PowerEvent, []>

/** The user and the outside world, played by a test: what they see and what they do. */
export class Stage {
  /** Every dialog so far. */
  readonly dialogs: DialogOptions[] = []
  /**
   * Taken in the order in which they were given, one for each dialog; what is left waits for later
   * dialogs.
   */
  readonly #answers: unknown[] = []
  /**
   * Removed trays stay in this list with `removed` set, as closed notices stay in theirs, so a
   * test can still look at them.
   */
  readonly trays: StagedTray[] = []
  readonly notices: StagedNotice[] = []
  /** Addresses, files and folders that were opened. */
  readonly opened: string[] = []
  readonly trash: string[] = []
  readonly schemes = new Map<string, readonly string[]>()
  /**
   * Filed under the name from `keysName`, so that `Ctrl+Alt+S` and `Alt+Control+s` share one
   * entry.
   */
  readonly keys = new Map<string, () => void>()
  badge = 0
  /** How many reasons there are to stay awake. */
  awake = 0
  cursor: Point = { x: 0, y: 0 }
  idleSeconds = 0
  /** There is a program for every file. */
  opensFiles = true
  onBattery = false

  /**
   * Runs while the desktop is still being built. It may only keep the reference, as `screens` and
   * `power` are set later.
   */
  constructor(readonly desktop: HeadlessDesktop) {}

  /** What the next dialog without an answer gets: paths, a path, a text, or the index of a button. Else it is cancelled. */
  answer(answer: string[] | string | number) {
    this.#answers.push(answer)
  }
  takeAnswer<Answer>(dialog: DialogOptions, cancelled: Answer) {
    this.dialogs.push(dialog)
    // The length decides, not the value, so a 0 counts as an answer. After `answer(0)` and
    // `answer(1)`, two dialogs get 0 and 1, and a third is cancelled. Nothing checks that an
    // answer suits its kind of dialog.
    return Promise.resolve(this.#answers.length ? (this.#answers.shift() as Answer) : cancelled)
  }

  /** False when the client does not listen to these keys. */
  press(keys: string) {
    const parsed = parseKeys(keys)
    const pressed = parsed && this.keys.get(keysName(parsed))
    pressed?.()
    return Boolean(pressed)
  }

  setDisplays(displays: Display[]) {
    this.desktop.screens.set(displays)
  }

  power(event: PowerEvent) {
    // Set before the event goes out, so a listener that asks `onBattery` gets the new state. The
    // other events leave it as it is.
    if (event === 'battery' || event === 'mains') this.onBattery = event === 'battery'
    this.desktop.power.emit(event)
  }
}

class StagedTray extends Emitter<TrayEvents> implements Tray {
  removed = false
  /** How often it has changed: it blinks. */
  iconChanges = 0
  constructor(
    public icon: Uint8Array,
    public tooltip = '',
    public title = '',
    public menu: MenuItem[] = [],
  ) {
    super()
  }
  setIcon(icon: Uint8Array) {
    this.icon = icon
    this.iconChanges++
  }
  setTooltip(text: string) {
    this.tooltip = text
  }
  setTitle(text: string) {
    this.title = text
  }
  setMenu(menu: MenuItem[]) {
    this.menu = menu
  }
  bounds() {
    return undefined
  }
  remove() {
    this.removed = true
  }
}

class StagedNotice extends Emitter<{ click: []; closed: []; failed: [Error] }> implements Notice {
  open = true
  constructor(readonly content: Parameters<Notifications['show']>[0]) {
    super()
  }
  /** As a user does it: the notice goes away. */
  click() {
    this.emit('click')
    this.close()
  }
  close() {
    // Keeps `closed` to a single time, even if the client closes a notice that was clicked
    // already.
    if (!this.open) return
    this.open = false
    this.emit('closed')
  }
}

/** In memory, but for what needs no display: the profile's lock and its key are real. */
export class HeadlessDesktop implements Desktop {
  /**
   * Fields are set before the body of the constructor runs, which therefore finds the stage ready.
   */
  readonly stage: Stage = new Stage(this)
  readonly application: HeadlessApplication
  readonly dialogs: Dialogs
  readonly tray: Trays
  readonly notifications: Notifications
  readonly clipboard: Clipboard = new MemoryClipboard()
  readonly shortcuts: Shortcuts
  readonly screens: HeadlessScreens
  readonly power: HeadlessPower
  readonly vault
  readonly files
  readonly nativeWindows = { next: () => Promise.resolve(undefined) }
  readonly usageOf = createUsageSampler()
  readonly signatureOf = packageSignature

  constructor(profile: string) {
    const { stage } = this
    this.application = new HeadlessApplication(profile, stage)
    this.dialogs = {
      open: options => stage.takeAnswer<string[]>({ kind: 'open', options }, []),
      save: options => stage.takeAnswer({ kind: 'save', options }, ''),
      // Cancelling presses the button that the caller names for it, else the first one.
      ask: options => stage.takeAnswer({ kind: 'ask', options }, options.cancelled ?? 0),
      async askText(options) {
        // `undefined` marks a cancelled dialog, which comes out as button -1; an answered text
        // comes out as button 0.
        const text = await stage.takeAnswer<string | undefined>({ kind: 'askText', options }, undefined)
        return { pressed: text === undefined ? -1 : 0, text: text ?? '' }
      },
    }
    this.tray = {
      create: ({ icon, tooltip, title, menu }) => {
        const tray = new StagedTray(icon, tooltip, title, menu)
        stage.trays.push(tray)
        return Promise.resolve(tray)
      },
    }
    this.notifications = {
      show: content => {
        const notice = new StagedNotice(content)
        stage.notices.push(notice)
        return notice
      },
    }
    // These are the plain operations on the stage's keys; `releasable` adds giving them back for a
    // while and taking them again.
    this.shortcuts = releasable({
      register: (text, pressed) => {
        const keys = parseKeys(text)
        // Unreadable keys and taken ones both give `false`, and the earlier listener stays in
        // place.
        if (!keys || stage.keys.has(keysName(keys))) return Promise.resolve(false)
        stage.keys.set(keysName(keys), pressed)
        return Promise.resolve(true)
      },
      unregister: text => {
        const keys = parseKeys(text)
        if (keys) stage.keys.delete(keysName(keys))
      },
      isRegistered: text => {
        const keys = parseKeys(text)
        return keys !== undefined && stage.keys.has(keysName(keys))
      },
    })
    this.screens = new HeadlessScreens(stage)
    this.power = new HeadlessPower(stage)
    this.vault = createVault(() => keyInFile(join(profile, 'key')))
    this.files = {
      // `push` returns the new length, which is at least 1, so the result is always `true`.
      openExternal: (url: string) => Promise.resolve(stage.opened.push(url) > 0),
      open: async (path: string) => {
        if (!stage.opensFiles) throw new Error(`${path} cannot be opened: no program opens it`)
        stage.opened.push(path)
      },
      showInFolder: (path: string) => Promise.resolve(void stage.opened.push(path)),
      moveToTrash: (path: string) => Promise.resolve(void stage.trash.push(path)),
    }
  }

  async close() {}
}

class HeadlessApplication extends CommonApplication {
  #loginItem = { openAtLogin: false, openAsHidden: false }
  constructor(
    profile: string,
    private readonly stage: Stage,
  ) {
    super(profile)
  }
  registerScheme(scheme: string, command: readonly string[]) {
    this.stage.schemes.set(scheme, command)
    return Promise.resolve()
  }
  loginItem() {
    return Promise.resolve(this.#loginItem)
  }
  setLoginItem({ openAtLogin, openAsHidden = false }: { openAtLogin: boolean; openAsHidden?: boolean }) {
    // A new object each time, so an answer handed out earlier does not change.
    this.#loginItem = { openAtLogin, openAsHidden }
    return Promise.resolve()
  }
  setBadge(count: number) {
    this.stage.badge = count
  }
}

class MemoryClipboard implements Clipboard {
  #content: Parameters<Clipboard['write']>[0] = {}
  readText = () => Promise.resolve(this.#content.text ?? '')
  readHtml = () => Promise.resolve(this.#content.html ?? '')
  readImage = () => Promise.resolve(this.#content.image)
  readFiles = () => Promise.resolve(this.#content.files ?? [])
  write(content: Parameters<Clipboard['write']>[0]) {
    // The copy keeps later changes to the client's lists and bytes out of the clipboard. The
    // content is replaced as a whole: writing a text alone drops an earlier picture.
    this.#content = structuredClone(content)
    return Promise.resolve()
  }
  clear() {
    return this.write({})
  }
}

/** A picture of one pixel, for screens that nobody sees. */
const emptyPicture = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

class HeadlessScreens extends Emitter<ScreenEvents> {
  #displays: Display[]
  constructor(private readonly stage: Stage) {
    super()
    const bounds = { x: 0, y: 0, width: 1280, height: 800 }
    this.#displays = [{ id: 1, bounds, workArea: bounds, scale: 1, primary: true }]
  }
  all() {
    return this.#displays
  }
  set(displays: Display[]) {
    const before = this.#displays
    // Stored before the changes are told, so a listener that calls `all` sees the new list.
    this.#displays = displays
    tellDisplayChanges(this, before, displays)
  }
  cursor() {
    return Promise.resolve(this.stage.cursor)
  }
  sources(types: readonly ('screen' | 'window')[]): Promise<ScreenSource[]> {
    // There are no windows here, so asking for them alone gives an empty list.
    if (!types.includes('screen')) return Promise.resolve([])
    return Promise.resolve(
      this.#displays.map(({ id }) => ({
        id: `screen:${id}`,
        name: `Screen ${id}`,
        type: 'screen',
        displayId: id,
        thumbnail: emptyPicture,
      })),
    )
  }
  capture() {
    return Promise.resolve<Uint8Array>(emptyPicture)
  }
}

class HeadlessPower extends Emitter<PowerEvents> implements Power {
  constructor(private readonly stage: Stage) {
    super()
  }
  idleTime() {
    return Promise.resolve(this.stage.idleSeconds)
  }
  onBattery() {
    return this.stage.onBattery
  }
  keepAwake() {
    this.stage.awake++
    // Belongs to this call alone, so each hold is given back once: with two holds, calling the
    // first function twice leaves `awake` at 1, not 0.
    let isHeld = true
    return () => {
      if (isHeld) this.stage.awake--
      isHeld = false
    }
  }
}
