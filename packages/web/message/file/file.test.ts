/*
 * Tests what a file message shows and does. A test builds a message with `file`, draws it with
 * `draw`, then reads or presses its buttons. The page actions are replaced before each test, and
 * `mayHave` decides whether the permission check lets an action through. Transfers reach a drawn
 * box through the common store, so a test changes the store, settles the stage and looks at the
 * same box again.
 */
import { enableAutoUnmount } from '@vue/test-utils'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import { KWIMCache } from '#im/cache'
import { ServiceError, serviceApi } from '#http'
import { useCommonStore } from '#web/base'
import { messageStage } from '../testing/messageStage'

enableAutoUnmount(afterEach)

let stage: ReturnType<typeof messageStage>
/**
 * The unused parameter gives `mock.calls` its type, so that the options of a call can be read
 * below.
 */
const downloaded = vi.fn(async (_options: object) => undefined)
const previewed = vi.fn()
/**
 * Read when the check runs, not when it is installed, so a test can change the answer between two
 * presses.
 */
let mayHave: boolean

// These two mocks outlive a test, so their calls are cleared here, or the counts of one test would
// run into the next.
beforeEach(() => {
  vi.restoreAllMocks()
  stage = messageStage()
  mayHave = true
  downloaded.mockClear()
  previewed.mockClear()
  pageActions.downloadIMFile.ownedBy(async () => downloaded)
  pageActions.previewFile.ownedBy(async () => previewed)
  pageActions.isHeldBack.ownedBy(async () => () => false)
  pageActions.validateFilesForAction.ownedBy(async () => () => {
    if (!mayHave) throw new Error('refused')
  })
})

/**
 * The name ends in upper case while the type is lower case. `readFile` compares them as written,
 * so it adds the type and shows 方案.PDF.pdf. The size is 1.5 × 1024, hence 1.50KB.
 */
const content = { fid: 'f1', name: '方案.PDF', type: 'pdf', size: 1536, path: 'https://files.test/1' }
/**
 * `more` overrides fields of the content, `update` those of the message around it.
 */
const file = (from: 'mine' | 'theirs', more = {}, update = {}) =>
  stage.message(from, { contentType: 4, content: { ...content, ...more } }, update)
const draw = (message = file('theirs')) => stage.draw({ message, entityType: 2 }).get('.file-message')
const actionsOf = (box: ReturnType<typeof draw>) => box.findAll('.actions button').map(one => one.text())
/**
 * `get` throws where nothing matches, so pressing a button that is not offered fails the test.
 */
const press = (box: ReturnType<typeof draw>, label: string) =>
  box.get(`.actions [title=${label}]`).trigger('click')

test('says what can be done with a file', () => {
  expect(actionsOf(draw())).toEqual(['下载', '另存为', '在线预览'])
  expect(actionsOf(draw(file('mine')))).toEqual(['另存为', '在线预览'])
  // A known copy replaces both ways of saving with opening it and showing its folder; `fileEdit`
  // adds editing online.
  const own = draw(file('mine', { location: '/a.pdf', fileEdit: true }))
  expect(actionsOf(own)).toEqual(['打开', '文件夹', '在线预览', '在线编辑'])
  expect(own.text()).toContain('方案.PDF.pdf')
  expect(own.text()).toContain('1.50KB')
  // nobody else says what lies on this computer
  expect(actionsOf(draw(file('theirs', { location: '/etc/passwd' })))).not.toContain('打开')
  // Drawn narrow, as in a chat record, even the user's own message does not have its location
  // believed.
  const inRecord = stage.draw({ message: file('mine', { location: '/etc/passwd' }), narrow: true })
  expect(inRecord.text()).not.toContain('打开')
  expect(actionsOf(draw(file('mine', {}, { temped: true, sessionVersion: 0 })))).toEqual([])
})

test('is downloaded when the service allows it, and can be opened then', async () => {
  const box = draw()
  // The check throws for this first press. The one call expected below therefore has to come from
  // 另存为, which `isSaveAs` confirms.
  mayHave = false
  await press(box, '下载')
  mayHave = true
  await press(box, '另存为')
  await vi.waitFor(() => expect(downloaded).toHaveBeenCalledOnce())
  expect(downloaded.mock.calls[0]![0]).toMatchObject({
    isSaveAs: true,
    fileInfo: { fid: 'f1' },
    entityType: 2,
  })

  const store = useCommonStore()
  // The transfer goes by the file's `fid`, and a share of 0.4 is drawn as a width of 40%.
  store.update_file_transfer({ id: 'f1', state: 'downloading', percent: 0.4 })
  await stage.settle()
  expect(box.get<HTMLElement>('.done').element.style.width).toBe('40%')
  store.update_file_transfer({ id: 'f1', state: 'complete', location: '/a.pdf' })
  await stage.settle()
  expect(actionsOf(box)).toEqual(['打开', '文件夹', '在线预览'])
  expect(previewed).not.toHaveBeenCalled()
})

test('another file that is said to lie at the same address does not open the one that is here', async () => {
  // Without a `fid` the key falls back to the path, so both boxes look up the same transfer.
  const [first, second] = ['方案', '工资'].map(name => draw(file('theirs', { fid: '', name: `${name}.pdf` })))
  const [id, state] = [content.path, 'complete']
  // The transfer's `shortFileName` fits only the first file, so the second still offers 下载.
  useCommonStore().update_file_transfer({ id, state, location: '/方案(1).pdf', shortFileName: '方案' })
  await stage.settle()
  expect([first, second].map(box => actionsOf(box!)[0])).toEqual(['打开', '下载'])
})

// Both the type that the message states and the ending of the path count, in either case and even
// before a trailing dot. Where either can be run, 打开 shows the folder instead. In the last row no
// copy is there, so nothing is opened.
test.each([
  ['pdf', '/a.pdf', '打开', true, 'shell-openItem'],
  ['exe', '/a', '打开', true, 'shell-showItemInFolder'],
  ['search-ms', '/a', '打开', true, 'shell-showItemInFolder'],
  ['', '/a.EXE', '打开', true, 'shell-showItemInFolder'],
  ['pdf', '/a.pdf.bat.', '打开', true, 'shell-showItemInFolder'],
  ['pdf', '/a.pdf', '文件夹', true, 'shell-showItemInFolder'],
  ['pdf', '/a.pdf', '打开', false, undefined],
])('a "%s" at %s asked to "%s" (there: %s) → %s', async (type, location, label, isThere, action) => {
  const called: string[] = []
  // A command with a callback is taken as the question whether the copy exists; one without is
  // recorded as the action.
  vi.stubGlobal('renderer', {
    cmdAsync(name: string, { callback }: { callback?: (exists: boolean) => void }) {
      if (callback) callback(isThere)
      else called.push(name)
    },
  })
  const box = draw(file('mine', { type, location }))
  await press(box, label)
  expect(called).toEqual(action ? [action] : [])
  await stage.settle()
  // A copy found to be gone is forgotten, and the box offers saving again.
  expect(actionsOf(box)).toContain(isThere ? '打开' : '另存为')
})

test('an upload can be stopped, and leaves nothing', async () => {
  const message = file('mine', {}, { id: 'up', temped: true, sendState: 'uploadStart' })
  // The content's `fid` equals the message's id, so `up` names both the transfer in the store and
  // the message in the cache.
  Object.assign(message.data.content as object, { fid: 'up' })
  useCommonStore().update_file_transfer({ id: 'up', state: 'uploading', percent: 0 })
  const removed = vi.fn()
  $eventbus.$on('removeTransferFile', removed)
  await draw(message).get('.stop').trigger('click')
  expect(removed).toHaveBeenCalledWith({ fid: 'up', state: 'uploading' })
  expect([KWIMCache.getMessageManager().get('up'), useCommonStore().fileTransfer]).toEqual([undefined, {}])
})

describe('dragged out of the window', () => {
  const address = 'https://files.test/granted'
  const setData = vi.fn()
  // Gives the arguments of this drag's `setData`, or undefined when the drag was prevented before
  // any data was set.
  const drag = async (box: ReturnType<typeof draw>) => {
    setData.mockClear()
    await box.get('.file').trigger('dragstart', { dataTransfer: { setData } })
    return setData.mock.calls[0]
  }
  // The long press fires after 500 ms on the stage's clock. The real timeout then lets the promise
  // of the address resolve before the button is released. The click comes last, as in a browser.
  const hold = async (box: ReturnType<typeof draw>, duration = 500) => {
    await box.get('.file').trigger('mousedown', { button: 0 })
    await stage.settle(duration)
    await new Promise(resolve => setTimeout(resolve))
    await box.get('.file').trigger('mouseup')
    await box.get('.file').trigger('click')
  }
  beforeEach(() => {
    vi.spyOn(serviceApi.file, 'getListFileInfo').mockResolvedValue({ f1: [{ path: address }] })
  })

  test('it is a file there, for some minutes after a long press', async () => {
    const box = draw()
    // 400 ms is too short for a long press, so it counts as a click and previews the file. The
    // longer one that follows must not add a second preview.
    await hold(box, 400)
    expect(await drag(box)).toBeUndefined()
    expect(previewed).toHaveBeenCalledOnce()
    await hold(box)
    expect(previewed).toHaveBeenCalledOnce()
    expect(await drag(box)).toEqual(['DownloadURL', `application/octet-stream:方案.PDF.pdf:${address}`])
    // One millisecond more than the five minutes for which a grant holds.
    await stage.settle(300_001)
    expect(await drag(box)).toBeUndefined()
  })

  test('its name cannot lead to another address', async () => {
    // Colons part the type, name and address in `DownloadURL`, so one inside the name would shift
    // where the address begins. The colon and both slashes each become an underscore.
    const box = draw(file('theirs', { name: 'a.pdf:https://other.test/a' }))
    await hold(box)
    expect(await drag(box)).toEqual([
      'DownloadURL',
      `application/octet-stream:a.pdf_https___other.test_a:${address}`,
    ])
  })

  test('the next press asks again when the service was away', async () => {
    // Only the first question fails; the second gets the answer set in `beforeEach`. A failure
    // must not count as a refusal, which would stop later presses from asking.
    vi.mocked(serviceApi.file.getListFileInfo).mockResolvedValueOnce(
      new ServiceError({ code: 'ERR_NETWORK', message: '网络异常' }),
    )
    const box = draw()
    await hold(box)
    expect(await drag(box)).toBeUndefined()
    await hold(box)
    expect(await drag(box)).toBeDefined()
  })

  test('it stays when the user may not have it', async () => {
    mayHave = false
    const box = draw()
    await hold(box)
    expect([await drag(box), box.get('.file').attributes('draggable')]).toEqual([undefined, 'false'])
  })
})

test('shows in groups with an assistant what the file is about', async () => {
  const group = stage.group
  // `summaryOf` says nothing unless the group has the flag and is an inner group; the skill must
  // be 1 as well.
  Object.assign(group, { groupType: 'group', superFlag: 1, assistantSkill: { documentSummary: 1 } })
  Object.assign(KWIMCache.getConfig(), {
    SUMMARY_SUPPORTED_FILE_TYPE: ['pdf'],
    SUMMARY_FILE_SIZE_LIMIT: 2048,
  })
  const summary = (more: object) => {
    const message = stage.message('theirsInGroup', { contentType: 4, content: { ...content, ...more } })
    return draw(message).get('.summary').text()
  }
  expect(summary({ fileDigest: '三点结论' })).toBe('三点结论 查看摘要')
  expect(summary({ type: 'zip' })).toBe('该类型文件暂不支持生成摘要')
  expect(summary({ size: 4096 })).toContain('该文件大于2.00KB')
  // The skill is checked before type and size, so a file that would otherwise pass gets this
  // answer.
  group.assistantSkill = {}
  expect(summary({})).toBe('暂未开启文档摘要技能')
})
