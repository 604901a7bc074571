/*
 * Mounts the whole settings page on real stores and storage above a fake shell, then checks what
 * was stored, what the shell was asked and in which order. The two helpers for scrolling and for
 * quick clicks are tested without a page. Before each test a member is signed in and given
 * settings, since settings are kept by member.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { envFlags } from '#common/appConfig'
import { WidgetId } from '#common/constants'
import { fakeShell } from '#common/testing/fakeShell'
import { storage } from '#common/storage'
import { saveUserSettings, storedSettingsOf } from '#common/storedSettings'
import { ServiceError, serviceApi } from '#http'
import { connectStore, useTenantStore, useUserStore } from '#web/base'
import SettingSections from './SettingSections.vue'
import { sectionAt } from './useSectionList'
import { countClicks } from './versionClicks'

enableAutoUnmount(afterEach)

let shell: ReturnType<typeof fakeShell>
/**
 * What the shell replies, for tests to exchange midway. A change stays for the tests after it, as
 * only the shell is built anew.
 */
const answers = {
  'browser.uploadLogs': (): string | false => false,
  'dialog-showOpenDialog': () => ({ canceled: false, filePaths: ['D:\\'] }),
}
beforeEach(() => {
  // The stores live in the active Pinia, so it has to be there before anything below uses one.
  setActivePinia(createPinia())
  connectStore()
  storage.clear()
  // The first two handlers look into `answers` at each call. Passing the functions themselves
  // would tie the shell to the first ones.
  shell = fakeShell({
    'browser.uploadLogs': () => answers['browser.uploadLogs'](),
    'dialog-showOpenDialog': () => answers['dialog-showOpenDialog'](),
    'browser.zoomFactor': () => {},
    'win-isResizable': () => true,
    'korvane.setContext': () => {},
    'browser.genURL': entry => entry,
    'widget.getConfig': () => [{ id: WidgetId.SCHEDULE_DAY, url: '', enabled: true }],
    'widget.close': () => {},
    'widget.create': () => ({}),
  })
  const tell = shell.korvane.invoke as (channel: string, data: unknown) => Promise<unknown>
  // Messages to other windows go through the same `invoke`, so they appear in `shell.calls` in
  // order with all other requests. The zoom test needs that.
  vi.stubGlobal('korvane', { ...shell.korvane, dataSync: { send: tell } })
  vi.stubGlobal('renderer', shell.renderer)
  vi.spyOn(serviceApi.lang, 'getLangList').mockResolvedValue([])
  // The member comes first: `saveUserSettings` takes no id, and `stored` reads the settings of
  // 1001.
  useUserStore().update_userinfo({ userInfo: { member_id: '1001' } })
  saveUserSettings({ aiEnhance: true, newMsgReminder: true, zoomFactor: 1, downloadLocation: '/old' })
})
afterEach(() => {
  envFlags.linux = false
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  // Messages are drawn into the body, outside the mounted page. Left there, their text could
  // satisfy a later test.
  document.body.replaceChildren()
})

const open = () => mount(SettingSections, { props: { openAtLogin: false }, attachTo: document.body })
type Dialog = ReturnType<typeof open>
const press = async (dialog: Dialog, text: string) => {
  await dialog
    .findAll('button')
    .find(button => button.text() === text)!
    .trigger('click')
  await flushPromises()
}
const stored = () => storedSettingsOf('1001')
const askedSince = (from: number) => shell.calls.slice(from).map(({ name }) => name)

it('keeps each choice at once, beside what other screens have saved since it was opened', async () => {
  const dialog = open()
  // Writes past the open page, as another screen would. Had the page saved a copy from when it was
  // opened, `themeLink` would be lost.
  storage.set('SYSTEM_SETTINGS', { 1001: { systemSettings: { ...stored(), themeLink: 'new' } } })
  await dialog.get('.check[title="新消息提醒"] input').setValue(false)
  expect(stored()).toMatchObject({ newMsgReminder: false, themeLink: 'new' })

  // The button bears the current folder as its text, which is how `press` finds it, here and after
  // the change.
  await press(dialog, '/old')
  // The dialog gave the folder with a backslash at its end, which is cut off.
  expect(stored().downloadLocation).toBe('D:')
  answers['dialog-showOpenDialog'] = () => ({ canceled: true, filePaths: [] })
  await press(dialog, 'D:')
  expect(stored().downloadLocation).toBe('D:')
})

it('names the language that is spoken, before the service answers and after it has refused another one', async () => {
  const languages = [
    { code: 'zh_CN', name: '简体中文', isCurrent: true },
    { code: 'en_US', name: 'English' },
  ]
  // Becomes the promise's own `resolve`, so the test decides when the service answers.
  let answer = (_offered: typeof languages) => {}
  vi.mocked(serviceApi.lang.getLangList).mockReturnValue(new Promise(done => (answer = done)))
  vi.spyOn(serviceApi.lang, 'switchLanguage').mockResolvedValue(
    new ServiceError({ code: 1, message: '不支持该语言', response: { status: 200 } }),
  )
  const field = open().getComponent({ name: 'ElSelect' })
  // The list is still pending, so this name cannot come from it.
  expect(field.text()).toContain('简体中文')
  answer(languages)
  await flushPromises()
  // The first event changes the value shown, the second asks the service. After the refusal the
  // value has to return to zh_CN.
  field.vm.$emit('update:modelValue', 'en_US')
  field.vm.$emit('change', 'en_US')
  await flushPromises()
  expect([field.text(), field.props('modelValue')]).toEqual([expect.stringContaining('简体中文'), 'zh_CN'])
})

it('zooms this page first, then the other windows and those to come', async () => {
  const [zoom] = open().findAllComponents({ name: 'SelectComp' })
  const before = shell.calls.length
  zoom!.vm.$emit('onSelect', 0.7)
  await flushPromises()
  expect(stored().zoomFactor).toBe(0.7)
  // Leaves out unrelated requests but keeps the order. Case is ignored because the names have both
  // "zoomFactor" and "ZoomFactor".
  const zooms = askedSince(before).filter(name => /zoom|setContext/i.test(name))
  expect(zooms).toEqual(['browser.zoomFactor', 'dataSync.ZoomFactor', 'korvane.setContext'])
})

it('says that logs were uploaded only when the service has them', async () => {
  const dialog = open()
  await press(dialog, '上传日志')
  // The shell answered false, which counts as a failure; the text "ok" below counts as success.
  await vi.waitFor(() => expect(document.body.textContent).toContain('上传失败'))
  answers['browser.uploadLogs'] = () => 'ok'
  await press(dialog, '上传日志')
  await vi.waitFor(() => expect(document.body.textContent).toContain('上传完成'))
})

it('has the sections that this member and this system can use', async () => {
  const names = (dialog: Dialog) => dialog.findAll('.category').map(category => category.text())
  const dialog = open()
  await flushPromises()
  expect(names(dialog)).toEqual(['基本设置', 'NimboAI设置', '桌面组件', '快捷键', '存储设置', '关于Korvane'])
  dialog.unmount()
  envFlags.linux = true
  saveUserSettings({ aiEnhance: false })
  // Each of the two changes takes away one section: Linux the widgets, `aiEnhance` the AI
  // settings.
  expect(names(open())).toEqual(['基本设置', '快捷键', '存储设置', '关于Korvane'])
})

it('puts a widget on the desktop once, however often one clicks, and hears when it is closed there', async () => {
  useTenantStore().setWidgetTemplates([{ id: WidgetId.SCHEDULE_DAY, url: 'day' }])
  const dialog = open()
  await flushPromises()
  const titles = () => dialog.findAll('.toggle').map(button => button.attributes('title'))
  // The shell's configuration lists the day's schedule as enabled, hence the first title. The
  // second widget is not in it.
  expect(titles()).toEqual(['从桌面移除', '添加至桌面'])
  const todo = dialog.findAll('.toggle')[1]!
  // Not awaited, so the second click comes before the first has had its answer. Still only one
  // widget may be created.
  void todo.trigger('click')
  await todo.trigger('click')
  await flushPromises()
  expect(titles()).toEqual(['从桌面移除', '从桌面移除'])
  expect(shell.calls.filter(({ name }) => name === 'widget.create')).toHaveLength(1)

  // The shell reports the widget closed on the desktop. The button offers it again, and the page
  // replies to the shell.
  shell.message('widget.syncState', WidgetId.TODO_LIST)
  await flushPromises()
  expect(titles()).toEqual(['从桌面移除', '添加至桌面'])
  expect(shell.calls.at(-1)?.name).toBe('widget.syncStateClose')
})

it('marks the section that one reads, and the last one at the end', () => {
  const tops = [0, 1, 3, 5].map((index, at) => ({ index, top: at * 100 }))
  // The tops are 0, 100, 200 and 300. Position 99 is still in the first section and 100 in the
  // second; -5 falls back to the first. The last top, 300, is beyond the end at 260, so only the
  // rule for the end can mark index 5.
  const marked = [-5, 99, 100, 250, 260].map(position => sectionAt(tops, position, 260))
  expect(marked).toEqual([0, 0, 1, 3, 5])
})

it('opens the developer tools with the seventh quick click', () => {
  const act = vi.fn()
  const click = countClicks(act)
  // Six clicks come 900 ms apart, then a gap of 1000 ms starts the count again. So 5500 is the
  // first of a new row, 6000 the second, and 6500 below the seventh.
  for (const time of [0, 900, 1800, 2700, 3600, 4500, 5500, 6000]) click(time)
  expect(act).not.toHaveBeenCalled()
  for (const time of [6100, 6200, 6300, 6400, 6500]) click(time)
  expect(act).toHaveBeenCalledOnce()
})
