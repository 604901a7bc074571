import { isolatedAppFeatures, isolatedAppSwitches } from '#runtime/browser/isolatedApp'
import { machineSwitches } from '#runtime/browser/machine'
import { systemLocale } from '#runtime/desktop/systemLocale'
import type { LaunchOptions } from '#runtime/types'

/** A browser takes only the last list of each kind, so each stands here once. */
const features = [
  ...isolatedAppFeatures.enabled,
  // Each process would wake every four seconds to give memory back, also when it has freed none.
  'PartitionAllocAdaptiveMemoryReclaimInterval',
  // On Linux the process for the network has no sandbox, so it costs its start and its memory for nothing.
  ...(process.platform === 'linux' ? ['NetworkServiceInProcess2'] : []),
]

const disabledFeatures = [
  ...isolatedAppFeatures.disabled,
  // Services in the company's own network are private addresses.
  'LocalNetworkAccessChecks',
  'Translate',
  'MediaRouter',
  // What pages have fetched in the background the browser asks for as the user, and shows the shell no such request.
  'BackgroundFetch',
  // It is kept ready for tabs; no window or web view can take it.
  'SpareRendererForSitePerProcess',
  // It wakes every process of an idle client, for statistics.
  'EnableHangWatcher',
  'EnableHangWatcherOnGpuProcess',
  // It sorts users into kinds by their habits, with thousands of reads half a minute after the start.
  'SegmentationPlatform',
  // These ask the browser's maker for the time, and about the pages and forms that the user opens.
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  'AutofillServerCommunication',
]

/** The browser refuses this port itself: nothing is sent. */
const nowhere = 'http://127.0.0.9:9'

/** The browser speaks to nobody on its own. It has no switch that ends its questions for accounts and updates. */
const silence = [
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--no-pings',
  `--gaia-url=${nowhere}`,
  `--component-updater=url-source=${nowhere}`,
]

/** Hidden windows keep their connections and their timers. */
const wakefulness = [
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
  '--disable-backgrounding-occluded-windows',
]

/** The client places its windows by X. In a Wayland session the browser would choose another way, and none would show. */
const displaySwitches = process.platform === 'linux' ? ['--ozone-platform=x11'] : []

/** The browser's command line. `port` is that of the server of the pages. */
export const switchesFor = (
  { profile, headless, debugPort, filmsScreen, withoutAcceleration }: LaunchOptions,
  port: number,
) => [
  '--remote-debugging-pipe=cbor',
  `--user-data-dir=${profile}`,
  '--no-startup-window',
  '--no-first-run',
  '--no-default-browser-check',
  '--password-store=basic',
  // What pages store is on the disk within a second. Else a sudden end forgets up to the last minute.
  '--enable-aggressive-domstorage-flushing',
  // Behind each page that loads it would fade a title in and out that no window shows: 300 pictures in five seconds.
  '--animation-duration-scale=0',
  // By itself the browser tells pages only a language in which its own menus are installed.
  `--accept-lang=${systemLocale()}`,
  `--enable-features=${features.join()}`,
  `--disable-features=${disabledFeatures.join()}`,
  ...(headless ? ['--headless=new'] : displaySwitches),
  ...(debugPort === undefined ? [] : [`--remote-debugging-port=${debugPort}`]),
  // By its name in English. Where the browser speaks another language, the user chooses.
  ...(filmsScreen ? ['--auto-select-desktop-capture-source=Entire screen'] : []),
  ...silence,
  ...wakefulness,
  ...machineSwitches(withoutAcceleration),
  ...isolatedAppSwitches(port),
]
