/*
 * Tests the update flow from the check to the handover of the installer, with the real store and
 * components against a fake shell and a mocked service. Each test sets what the service answers,
 * how a download ends and how an installer opens; the fake shell keeps packages in a map and
 * records its calls, which the tests then count. The setup makes everything anew on Linux, where
 * the client downloads and opens the package itself; the Windows cases switch the flags and play
 * the shell's updater by sending its messages.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { DownloadOutcome } from '#constant/channels/files'
import type { PackageOwner } from '#constant/channels/update'
import { type UpgradeTriggerName, UpgradeState, UpgradeType } from '#constant/upgrade'
import { envFlags } from '#common/appConfig'
import { $eventbus } from '#common/eventbus'
import { fakeShell } from '#common/testing/fakeShell'
import { ServiceError, http, serviceApi } from '#http'
import type { ReleaseCheck } from '#http/updater'
import { connectStore, loadingControl, useUpdaterStore, useUserStore } from '#web/base'
import AboutSection from '#web/settings/sections/AboutSection.vue'
import QorUpdater from './QorUpdater.vue'
import ReleaseNotes from './ReleaseNotes.vue'
import UpdateNotes from './UpdateNotes.vue'
import { downloadAndInstall } from './downloadAndInstall'
import { feedUrl, getPackagePath } from './packagePlace'
import { checkUpgradeVersion } from './upgrade'

/**
 * Without an updateType this release is not forced; the tests spread their changes over it.
 */
const release: ReleaseCheck = { update: true, version: '8.6.0', build: 2, autoUpdateURL: 'http://r' }
/**
 * Has to match the name that packagePlace builds from version and build, within the download
 * folder set below.
 */
const file = '/down/zeq_8.6.0_2.deb'

/**
 * Read at each call, so a test can change it between two checks. An error is handed back as a
 * value and not thrown.
 */
let answer: ReleaseCheck | ServiceError
vi.spyOn(serviceApi.updater, 'checkUpdate').mockImplementation(async () => answer)

/** What lies on the disk, and whose it is. */
const disk = new Map<string, PackageOwner>()
/**
 * The first decides how fs-download ends, the second what update.openPackage says of a package of
 * our own.
 */
let outcome: DownloadOutcome
let opens: 'opened' | 'failed'
let shell: ReturnType<typeof fakeShell>
/**
 * Keeps the first argument of each call, so the length of the result is the number of calls.
 */
const asked = (name: string) => shell.calls.filter(call => call.name === name).map(({ args }) => args[0])
const signals = () => asked('update.eleSignals')

/**
 * The folder is set along with the switch, so that downloads land where the tests look for them.
 */
const fetchByItself = (isAutoDownload: boolean) =>
  useUserStore().update_user_setting({ downloadLocation: '/down', isAutoDownload })

// The store has to be active before the settings are written. The flags outlive a test, so the
// platform is set back here for the next one.
beforeEach(() => {
  setActivePinia(createPinia())
  connectStore()
  fetchByItself(true)
  Object.assign(envFlags, { linux: true, windows: false, macos: false })
  answer = release
  outcome = { state: 'done', path: '' }
  opens = 'opened'
  disk.clear()
  shell = fakeShell({
    'fs-exists': path => disk.has(path),
    'fs-rm': paths => paths.forEach(path => disk.delete(path)),
    'fs-download': ({ path }) => {
      // Only a finished download leaves a package, and it counts as our own until a test says
      // otherwise.
      if (outcome.state === 'done') disk.set(path, 'own')
      return outcome
    },
    'update.packageOwner': ({ path }) => disk.get(path) ?? 'foreign',
    'update.openPackage': ({ path }) => {
      // A package that is absent counts as damaged, and a foreign one is answered with its owner
      // as the state.
      const owner = disk.get(path)
      if (owner === 'unknown') return { state: 'unchecked' }
      return { state: owner === 'own' ? opens : (owner ?? 'damaged') }
    },
    'app-quit': () => {},
    'app-getAppPath': () => '/Applications/Korvane.app',
    'win-setProgressBar': () => {},
    'get-client-info': () => ({ mac: '', hostname: '', osname: '', osversion: '10.0.19045' }),
  })
  // Signals to the whole-package updater are recorded under a name of their own, which is where
  // signals() finds them.
  const updater = {
    sendRendererMessage: (signal: object) => shell.korvane.send('update.eleSignals', signal as never),
    cleanUpdateCache() {},
  }
  Object.assign(shell.korvane, { updater })
  Object.assign(globalThis, shell)
})
afterEach(() => {
  // The overlay and the dialogs hang on the document itself, so the next test would still find
  // them.
  loadingControl.close()
  document.body.innerHTML = ''
})

/** A download takes a few turns. */
const settled = async () => {
  for (let turn = 0; turn < 5; turn++) await flushPromises()
}
/**
 * The answer of a check may come before its download has ended. Tests about what happens in
 * between call checkUpgradeVersion directly.
 */
const check = async (trigger: UpgradeTriggerName) => {
  const found = await checkUpgradeVersion(trigger)
  await settled()
  return found
}

// The columns are the trigger, the setting for automatic downloads, the changes to the release and
// whether it is fetched. '0' forces a download even with the setting off, but null must not,
// although Number(null) is 0 as well.
it.each<[UpgradeTriggerName, boolean, ReleaseCheck, boolean]>([
  ['OnUserLogin', true, {}, true],
  ['OnUserLogin', false, {}, false],
  ['OnReceiveIM', false, { updateType: null as never }, false],
  ['OnReceiveIM', false, { updateType: '0' }, true],
  ['OnSettingChecking', false, {}, true],
  ['OnTopChecking', false, { update: false }, false],
])('fetches a release when it is wanted: %s, by itself %s, %j', async (trigger, isAuto, more, isFetched) => {
  fetchByItself(isAuto)
  answer = { ...release, ...more }
  expect(await check(trigger)).toMatchObject({ update: answer.update })
  const updater = useUpdaterStore()
  // The package on the disk and the readiness in the store have to agree.
  expect([disk.has(file), updater.isInstallationReady]).toEqual([isFetched, isFetched])
  expect(updater.info.showRocketCarrier).toBe(isFetched)
})

it('says when a check could not be made, and keeps what is known', async () => {
  await check('OnUserLogin')
  answer = new ServiceError({ code: 'ERR_NETWORK', message: 'x' })
  await downloadAndInstall()
  expect(document.body.textContent).toContain('网络异常，请检查网络')
  answer = { update: false }
  await downloadAndInstall()
  expect(document.body.textContent).toContain('您的应用已经是最新版本！')
  // The answer without a release is merged into what was known: update turns false while the
  // version stays.
  expect(useUpdaterStore().canary).toMatchObject({ update: false, version: '8.6.0' })
})

it('asks again by itself for what the service could not say', async () => {
  vi.useFakeTimers()
  answer = new ServiceError({ code: 'ERR_NETWORK', message: 'x' })
  await checkUpgradeVersion('OnUserLogin')
  // Ten minutes of failures, then ten minutes in which an answer can be had; no second trigger is
  // sent.
  await vi.advanceTimersByTimeAsync(600_000)
  answer = release
  await vi.advanceTimersByTimeAsync(600_000)
  vi.useRealTimers()
  expect(useUpdaterStore().hasNewVersion).toBe(true)
})

it('forgets no release because an earlier question is answered later', async () => {
  fetchByItself(false)
  // Holds the replies to the first two questions back until the third has been answered.
  const later: (() => void)[] = []
  for (const known of [new ServiceError({ code: 'ERR_NETWORK', message: 'x' }), { update: false }]) {
    vi.mocked(serviceApi.updater.checkUpdate).mockReturnValueOnce(
      new Promise(done => later.push(() => done(known))),
    )
  }
  // The order of the calls matters, since the prepared replies are used up in turn: the login
  // check gets the failure, the settings check the answer without a release. The next check falls
  // through to the ordinary mock and gets the release.
  const [earlier, asked] = [check('OnUserLogin'), check('OnSettingChecking')]
  await check('OnReceiveIM')
  for (const reply of later) reply()
  await earlier
  // who has asked himself gets the release, and hears of no older answer
  expect(await asked).toMatchObject({ update: true })
  // Automatic downloads are off, so the file is there because the user asked in the settings.
  expect([useUpdaterStore().hasNewVersion, disk.has(file)]).toEqual([true, true])
})

it('takes no address of an older release for a newer one, and drops what lies ready for it', async () => {
  answer = { ...release, packageUrl: 'http://r/old.deb' }
  await check('OnUserLogin')
  fetchByItself(false)
  // Only the build differs, 3 after 2, and that is enough to make it another release.
  answer = { ...release, build: 3 }
  await check('OnReceiveIM')
  const updater = useUpdaterStore()
  // Merging must not carry the old packageUrl over, or the new build would be fetched from the old
  // address. Status and progress start again from 0.
  expect([updater.status, updater.percent, updater.canary.packageUrl]).toEqual([0, 0, undefined])
  await check('OnTopChecking')
  expect(asked('fs-download')).toMatchObject([
    { url: 'http://r/old.deb' },
    { url: 'http://r/beta/linux/x64/zeq.deb', path: '/down/zeq_8.6.0_3.deb' },
  ])
})

it('uses the package that is there already, unless somebody else made it', async () => {
  disk.set(file, 'own')
  await check('OnUserLogin')
  expect(asked('fs-download')).toEqual([])
  // A fresh store forgets that the package was ready, while the disk keeps its contents.
  setActivePinia(createPinia())
  disk.set(file, 'foreign')
  await check('OnTopChecking')
  // The first half made no download, so this one belongs to the second.
  expect(asked('fs-download')).toHaveLength(1)
})

it('runs one download at a time, and offers it again after a failure', async () => {
  outcome = { state: 'diskFull' }
  // Started without waiting in between, so that the second check meets the first one's download.
  // It answers undefined and starts none of its own.
  const both = Promise.all([checkUpgradeVersion('OnUserLogin'), checkUpgradeVersion('OnTopChecking')])
  expect(await both).toEqual([release, undefined])
  await settled()
  expect(asked('fs-download')).toHaveLength(1)
  // The download came from the login, so its failure stays silent. The next one is asked for by
  // the user, who is told the reason.
  expect(document.body.textContent).not.toContain('磁盘')
  await check('OnTopChecking')
  expect(document.body.textContent).toContain('磁盘空间不足，请清理后重试')
  // Back at None, the release can be fetched again.
  expect(useUpdaterStore().status).toBe(UpgradeState.None)
})

/**
 * The whole path belongs to the message, as the user has to find the file himself.
 */
const byHand = `请手动安装更新包：${file}`

// After the name come the owner, how the installer opens, the words expected and the final status.
// Empty words mean that the client ends; 3 is Downloaded, and 0 is None after a refusal.
it.each<[string, PackageOwner, typeof opens, string, number]>([
  ['one that opens', 'own', 'opened', '', 3],
  ['one that no program opens', 'own', 'failed', byHand, 3],
  ['a damaged one', 'damaged', 'opened', '安装失败，请稍后重试', 0],
  ['one of another publisher', 'foreign', 'opened', '更新包的发布者与本客户端不符，已拒绝安装', 0],
  ['one whose maker nobody can tell', 'unknown', 'opened', '请联系为您维护电脑的管理员', 3],
])('ends the client only for an installer that runs: %s', async (_name, owner, opening, said, status) => {
  const driver = mount(QorUpdater)
  await check('OnUserLogin')
  // Set after the check, because the download has just entered the package as our own.
  disk.set(file, owner)
  opens = opening
  vi.useFakeTimers()
  // Sent twice on purpose: the second has to be dropped while the first is still rechecking, so
  // that the installer is opened once.
  $eventbus.$emit('bus:quitAndInstall')
  $eventbus.$emit('bus:quitAndInstall')
  // As long as quitPause in packageUpdate; with less, app-quit would not have been called yet.
  await vi.advanceTimersByTimeAsync(500)
  vi.useRealTimers()
  expect(asked('update.openPackage')).toHaveLength(1)
  expect(asked('app-quit')).toHaveLength(said ? 0 : 1)
  // The overlay stays only when the client is about to end, and has to make way for any message.
  expect(document.querySelector('#customWaitLoading') === null).toBe(said !== '')
  expect(document.body.textContent).toContain(said)
  expect(useUpdaterStore().status).toBe(status)
  driver.unmount()
})

it('comes back to a release that must be installed, and leaves the user alone until then', async () => {
  vi.useFakeTimers()
  answer = { ...release, updateType: 0 }
  outcome = { state: 'failed', message: 'connect ECONNREFUSED' }
  await checkUpgradeVersion('OnUserLogin')
  // Ten seconds short of ten minutes there is still the one attempt. The 20 seconds further down
  // cross that mark, and the second attempt succeeds.
  await vi.advanceTimersByTimeAsync(590_000)
  expect([asked('fs-download').length, useUpdaterStore().isDownloading]).toEqual([1, false])
  outcome = { state: 'done', path: '' }
  await vi.advanceTimersByTimeAsync(20_000)
  vi.useRealTimers()
  expect(useUpdaterStore().isInstallationReady).toBe(true)
})

it('installs the newest release only', async () => {
  const driver = mount(QorUpdater)
  await check('OnUserLogin')
  // Build 10 against 2 also shows that builds are compared as numbers; as text, '10' would come
  // before '2'.
  answer = { ...release, build: 10 }
  $eventbus.$emit('bus:quitAndInstall')
  await settled()
  // The older package is not opened, and the newer one lies on the disk instead.
  expect([asked('update.openPackage'), disk.has('/down/zeq_8.6.0_10.deb')]).toEqual([[], true])
  expect(document.querySelector('#customWaitLoading')).toBeNull()
  driver.unmount()
})

// Each row has a message, the status after it and the words expected. A cancelled build 2 is the
// present release, so all is given up; build 1 is an earlier one, and the download goes on with
// status 1.
it.each([
  [{ type: 'update.eleNotAvailable' }, 0, '您的应用已经是最新版本！'],
  [{ type: 'update.eleError', des: 'sha512 checksum mismatch' }, 0, '更新失败，请稍后重试'],
  [{ type: 'update.eleError', des: '更新包比当前版本旧，已拒绝安装' }, 0, '更新包比当前版本旧，已拒绝安装'],
  [{ type: 'update.eleError', des: 'connect ETIMEDOUT 10.0.0.1' }, 0, ''],
  [{ type: 'update.eleCancelled', info: { version: '8.6.0', build: 2 } }, 0, ''],
  [{ type: 'update.eleCancelled', info: { version: '8.6.0', build: 1 } }, 1, ''],
  [{ type: 'update.eleDownloaded' }, 3, ''],
] as const)('hears from the shell how a whole package comes: %j', async (message, status, said) => {
  Object.assign(envFlags, { linux: false, windows: true })
  const driver = mount(QorUpdater)
  await check('OnUserLogin')
  // The folders follow from the setup: beta without a matchFilter, win-high because 10.0 is above
  // 6.3, and x64 where no meeting needs 32 bits.
  expect(signals()).toEqual([{ type: 'changeFeedUrl', feedUrl: 'http://r/beta/win-high/x64' }])
  shell.message('update.sendRendererMessage', { type: 'update.eleProgress', des: { percent: 41.6 } })
  // The store rounds: 41.6 is shown as 42.
  expect(useUpdaterStore().percent).toBe(42)
  // Shown by hand, so that its absence later proves that the handler gave up.
  loadingControl.show()
  shell.message('update.sendRendererMessage', message)
  await settled()
  expect(useUpdaterStore().status).toBe(status)
  expect(document.querySelector('#customWaitLoading') === null).toBe(status === 0)
  expect(document.body.textContent!.trim()).toContain(said)
  driver.unmount()
})

it.each([
  ['linux', 'arm64', {}, 'http://r/beta/linux/arm64/zeq.deb'],
  ['linux', 'loong64', { packageInfoYml: 'http://y/a/info.yml' }, 'http://y/a//linux/loongarch64/zeq.deb'],
  ['windows', 'x64', { matchFilter: 'BelowReleasedVersionFilter' }, 'http://r/release/win-high/zeq.exe'],
  ['macos', 'arm64', { zipUrl: 'http://z' }, 'http://z/mac/arm64/zeq.dmg'],
])('knows where the package for %s on %s lies', async (system, arch, more, url) => {
  // Linux is switched off first and the row's own system on after it, so the Linux rows get their
  // flag back.
  Object.assign(envFlags, { linux: false, [system]: true })
  Object.assign(shell.korvane, { versionInfo: { arch } })
  vi.spyOn(http, 'head').mockImplementation(async address => {
    // With no zip to be found, the search has to go on to the dmg.
    if (address.includes('.zip')) throw new ServiceError({ code: 404, message: 'x' })
    return {}
  })
  expect((await getPackagePath({ ...release, ...more }))?.url).toBe(url)
  // The updater gets the folder alone, without the name of a package.
  if (system === 'macos') expect(await feedUrl({ ...release, ...more })).toBe('http://z/mac/arm64')
})

it('keeps the lines of plain notes, whatever signs they hold', () => {
  const text = '1. 修复 <若干> 问题\n2. a<b'
  const notes = mount(ReleaseNotes, { props: { notes: text } }).get('.notes')
  // Equal text shows that the angle brackets were taken as signs and not as markup.
  expect([notes.classes('plain'), notes.element.textContent]).toEqual([true, text])
})

it('shows nothing but the dialog for a release that must be installed', async () => {
  const driver = mount(QorUpdater)
  answer = { ...release, updateType: 0, releaseNote: '<b>新</b><img src=x onerror="alert(1)">' }
  await check('OnReceiveIM')
  const updater = useUpdaterStore()
  // A forced release shows its dialog instead of the rocket.
  expect([updater.showRocket, updater.info.type]).toEqual([false, UpgradeType.Package])
  const dialog = document.querySelector('[role=dialog]')!
  // The bold type of the notes survives, the event handler of the picture does not.
  expect(dialog.querySelector('.notes')!.innerHTML).toBe('<b>新</b><img src="x">')
  dialog.querySelector('button')!.click()
  await settled()
  expect(asked('update.openPackage')).toEqual([{ path: file }])
  driver.unmount()
})

it('says within the dialog why a release that must be installed is not, and lets the user work on', async () => {
  vi.useFakeTimers()
  const driver = mount(QorUpdater)
  // Lets waiting promises and due timers run without moving the clock on, so the ten minutes below
  // stay exact.
  const turns = () => vi.advanceTimersByTimeAsync(0)
  const dialog = () => document.querySelector('[aria-modal=true]')
  const press = async (text: string) => {
    const button = [...dialog()!.querySelectorAll('button')].find(each => each.textContent!.includes(text))
    button!.click()
    await turns()
  }
  answer = { ...release, updateType: 0 }
  outcome = { state: 'diskFull' }
  await checkUpgradeVersion('OnUserLogin')
  await turns()
  // The download was started by the login, yet its failure is told, because a forced release has
  // its own dialog for it.
  expect(dialog()!.textContent).toContain('磁盘空间不足，请清理后重试')
  outcome = { state: 'done', path: '' }
  opens = 'failed'
  // The retry fetches the package and the second press tries to install it, which fails as no
  // program opens it.
  await press('重试')
  await press('立即安装并重启')
  expect(dialog()!.textContent).toContain(byHand)
  // The trouble has to appear in the dialog that is open and not in a second one above it.
  expect(document.querySelectorAll('[aria-modal=true]')).toHaveLength(1)
  await press('稍后处理')
  expect(dialog()).toBeNull()
  // Putting it off lasts ten minutes; then the dialog returns and still says what the trouble was.
  await vi.advanceTimersByTimeAsync(600_000)
  expect(dialog()!.textContent).toContain(byHand)
  // it can still be installed from the settings
  await press('稍后处理')
  $eventbus.$emit('bus:quitAndInstall')
  await turns()
  expect(dialog()!.textContent).toContain(byHand)
  vi.useRealTimers()
  driver.unmount()
})

it.each([
  ['the settings', AboutSection],
  ['the notes', UpdateNotes],
])('installs nothing by a press in %s that was for the button before', async (_, place) => {
  // Listens in place of the real installation, so the test counts events and nothing is installed.
  const install = vi.fn()
  const end = $eventbus.hear({ 'bus:quitAndInstall': install })
  const updater = useUpdaterStore()
  updater.setUpgradeCanary(release)
  updater.setUpgradeStatus(UpgradeState.Downloading)
  const panel = mount(place, { attachTo: document.body })
  // The panel was mounted while the download ran, so this change puts the install button where
  // another one was.
  updater.setUpgradeStatus(UpgradeState.Downloaded)
  await flushPromises()
  const button = panel.findAll('button').find(each => each.text() === '立即安装并重启')!
  // A detail of 1 marks a click as coming from a pointer; a click by keyboard has 0.
  const press = () => button.element.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }))
  press()
  expect(install).not.toHaveBeenCalled()
  // Waits in real time until the button has been there long enough for a press to count.
  await new Promise(done => setTimeout(done, 550))
  press()
  expect(install).toHaveBeenCalledOnce()
  // The bus outlives the test, and a listener left behind would hear the next row's presses.
  end()
  panel.unmount()
})
