import { browserTypeTitles, type WindowKind } from '#constant/browserKinds'
import { appName, mainWindowSize } from '#constant/product'
import type { NativeArguments, Size } from '#constant/records'
import type { WindowOptions } from '#runtime/types'

const fixed = { resizable: false, maximizable: false, fullScreenable: false }
const atLeast = (width: number, height: number) => ({ width, height, minSize: { width, height } })

/** Sizes and buttons of the kinds; `center` holds whatever place the maker asks for. Other kinds have theirs from whoever builds them. */
export const kindOptions: Partial<Record<WindowKind, WindowOptions>> = {
  MessagerWindow: { ...mainWindowSize, ...fixed },
  CastWindow: { width: 550, height: 350, minSize: { width: 50, height: 50 }, center: true, ...fixed },
  ImageWindow: { width: 800, height: 600, minSize: { width: 800, height: 500 }, center: true },
  VideoWindow: { ...atLeast(900, 600), center: true },
  TabBrowserWindow: { width: 1280, height: 768, minSize: { width: 720, height: 516 } },
  TaskMangerWindow: {
    ...atLeast(1200, 640),
    center: true,
    title: `${appName} ${browserTypeTitles.TaskMangerWindow}`,
  },
  NotificationWindow: {
    width: 344,
    height: 78,
    transparent: true,
    shadow: false,
    minimizable: false,
    closable: false,
    taskbar: false,
    alwaysOnTop: 'popUpMenu',
    ...fixed,
  },
}

const size = (width?: number, height?: number): Size | undefined =>
  width || height ? { width: width ?? 0, height: height ?? 0 } : undefined

/** What a page asks for, in the runtime's words. */
export function toWindowOptions(given: NativeArguments): WindowOptions {
  const options: WindowOptions = {
    x: given.x,
    y: given.y,
    width: given.width || undefined,
    height: given.height || undefined,
    minSize: size(given.minWidth, given.minHeight),
    maxSize: size(given.maxWidth, given.maxHeight),
    title: given.title,
    transparent: given.transparent,
    frame: given.frame,
    resizable: given.resizable,
    maximizable: given.maximizable,
    minimizable: given.minimizable,
    fullScreenable: given.fullscreenable,
    taskbar: given.skipTaskbar === undefined ? undefined : !given.skipTaskbar,
    shadow: given.hasShadow,
    background: given.backgroundColor,
    alwaysOnTop: given.alwaysOnTop === undefined ? undefined : given.alwaysOnTop ? 'floating' : 'normal',
  }
  return Object.fromEntries(Object.entries(options).filter(([, value]) => value !== undefined))
}

/** What a window has from its making and never gets later. */
export const needsOwnWindow = ({ transparent, frame, shadow }: WindowOptions): boolean =>
  transparent === true || frame === true || shadow === false
