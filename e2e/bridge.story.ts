/*
 * Calls the actions of the shell from a page, the way page code does through `renderer.cmdAsync`
 * and `korvane`, and compares what comes back. One client on its sign-in page serves all stories,
 * so its windows, its store and its profile folder carry over from one to the next. `command`
 * brings a single reply out to the test; where callbacks, streams or other live objects are
 * involved, the whole sequence runs inside the page and only plain values return.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { shellActions } from '#main/actions/index'
import { fakeShell } from '#main/testing/fakeShell'
import { startClient } from './client'

let client: Awaited<ReturnType<typeof startClient>>
let page: Page

beforeAll(async () => {
  client = await startClient()
  page = await client.page('index.html')
  // The first story sets the window's size, and the sign-in page sets one too, so the page should
  // be there before anything is called.
  await page.waitForSelector('.login')
})
// The client is undefined if its start has failed, and the cleanup must not hide that error behind
// another.
afterAll(() => client?.stop())

type Reply = { code: number; result?: unknown; error?: string }

/** Asks as page code does. */
const command = (action: string, data?: unknown) =>
  page.evaluate(
    (name, given) =>
      new Promise<Reply>(done => renderer.cmdAsync(name as never, given as never, done as never)),
    action,
    data,
  )

it('answers each action once, and says of others that nobody does', async () => {
  // The calls below run in the order they are written, and some rely on the ones before:
  // 'store-get' finds what 'store-set' has put there, 'win-isMaximized' follows 'win-maximize',
  // and 'gs-isRegistered' follows 'gs-register'. A new action has to be placed with that in mind.
  // Where no result is given, success alone is checked.
  const folder = client.profile
  /** Data, and what must come back where a page relies on it. */
  const calls: Record<string, [data?: unknown, result?: unknown]> = {
    'win-show': [{}],
    'win-show-compensate': [],
    'win-hide': [],
    'win-focus': [],
    'win-restore': [],
    'win-minimize': [],
    'win-isFocused': [],
    'win-setFullScreen': [{ flag: false }],
    'win-flashFrame': [{ flag: true }],
    'win-setAlwaysOnTop': [{ flag: false }],
    'win-setMinimumSize': [{ width: 300, height: 200 }],
    'win-entry': [],
    'win-setProgressBar': [{ progress: 0.5 }],
    'win-openDevTools': [{}],
    'win-paste': [],
    'app-getPath': [{ name: 'userData' }, folder],
    'app-getAppPath': [undefined, expect.any(String)],
    'get-resource-path': [['a', 'b'], expect.stringMatching(/a.b$/)],
    'get-url': [{ entryName: 'index.html' }, expect.stringMatching(/index\.html$/)],
    'app-dock-setBadge': [{ text: '3' }],
    'app-getLoginItemSettings': [undefined, expect.objectContaining({ openAtLogin: false })],
    'app-setLoginItemSettings': [{ openAtLogin: false }],
    'store-set': [{ key: 'story', value: { a: 1 } }],
    'store-get': [{ key: 'story' }, { a: 1 }],
    'store-remove': [{ key: 'story' }],
    'set-file-cache': [{ key: 'story', value: 5 }],
    'get-file-cache': [{ key: 'story' }, 5],
    'update-dot-env': [[{ key: 'KORVANE_ENV', value: 'story' }], { status: 'success' }],
    'get-client-info': [undefined, expect.objectContaining({ hostname: expect.any(String) })],
    'request-directory-permission': [],
    'get-screen-access-status': [undefined, 'granted'],
    'get-bluetooth-access-status': [undefined, 'authorized'],
    'open-privacy-preferences': ['Anything'],
    'set-net-proxy': [{ useNetProxy: 0, address: '', port: '' }],
    'get-net-proxy': [],
    'seal-text': [{ text: '口令' }, expect.any(String)],
    'unseal-text': [{ text: 'nonsense' }, ''],
    'edit-regedit': [],
    'screen-getDisplayMatching': [
      { rect: { x: 1, y: 1, width: 9, height: 9 } },
      expect.objectContaining({ primary: true }),
    ],
    'update-screen-cache': [],
    'prepare-screen-cache': [],
    'clean-screen-cache': [],
    'tray-create': [{}],
    'tray-setTitle': [{ title: '3' }],
    'tray-flashFrame': [{ flag: false }],
    'gs-register': [{ accelerator: 'Ctrl+Alt+Q', key: 'showWin' }, true],
    'gs-isRegistered': [{ accelerator: 'Ctrl+Alt+Q' }, true],
    'gs-unRegister': [{ accelerator: 'Ctrl+Alt+Q' }],
    'gs-release': [{ key: 'showWin' }],
    'gs-takeBack': [{ key: 'showWin' }],
    'cli-start': [undefined, expect.objectContaining({ ok: true })],
    'cli-command-result': [{ requestId: 'nobody waits' }, false],
    'shell-openExternal': [{ url: 'https://a.example' }, { ok: true, via: 'default' }],
    'dataSync.languages': [{ 你好: 'Hello' }, true],
    'emit-main': [{ event: 'new-window', data: { url: 'https://a.example' } }],
    'emit-sub': [{ event: 'win-close' }],
    'emit-cast': [{ event: 'win-stopAndDestroy' }],
    'set-cookie': [{ cookies: [{ name: 'a', value: 'b', url: 'https://a.example' }] }, { success: true }],
    'sync-cookies-to-partition': [{ partition: 'persist:webview' }],
    'sync-cookies': [{ id: 0 }],
    'clear-cookie': [],
    'clear-web-pages': [],
    'clear-webview-cache': [{ partition: 'persist:webview' }],
    'listen-window-open': [{ id: 0 }],
    'open-context-menu': [{ id: 0, partition: 'persist:webview', x: 0, y: 0 }],
    'know-application-page': [{ url: 'https://a.example/app' }],
    'know-sign-in': [{ token: 'T' }],
    'web-download': [{ showAlert: false, downloadPath: 'http://127.0.0.1:1/nothing' }],
    // by now the sign-in page has given its window its own size
    'win-maximize': [],
    'win-isMaximized': [undefined, true],
    'win-unmaximize': [],
    'win-isFullScreen': [undefined, false],
    'win-setResizable': [{ enable: true }],
    'win-setBounds': [{ options: { width: 700, height: 500 } }],
    'win-isResizable': [undefined, true],
    'win-getBounds': [undefined, expect.objectContaining({ width: 700, height: 500 })],
    'bjcast-getScreenId': [undefined, 0],
    'bjcast-stop': [],
    'bjcast-stopAndNotify': [],
    'bjcast-destroy': [],
    'win-logon': [],
    'win-logout': [],
    'win-logout-compensate': [],
  }
  /** These end the client, answer in the page or need a service, as meetings do: they have stories of their own. */
  const apart = [
    'win-close',
    'win-close-all',
    'app-quit',
    'app-quitAndRelaunch',
    'seek-deployment',
    'cut-screen',
    'bjcast-initialize',
    'bjcast-start',
  ]
  // These hand their outcome to a callback or act at once in the page, and the later stories call
  // them there.
  const inPage = [
    'dialog-showOpenDialog',
    'dialog-showSaveDialog',
    'shell-openItem',
    'shell-showItemInFolder',
  ]
  inPage.push('clipboard-writeText')
  const ofMeetings = /^(tencent-|zhumu-|inZhumuOrTencent-)/
  // The names come from the real table of actions. An action that is added or removed without
  // changing the lists above makes this comparison fail, and so does a name that stands in two of
  // them.
  const all = Object.keys(shellActions(fakeShell().shell)).filter(name => !ofMeetings.test(name))
  expect([...Object.keys(calls), ...apart, ...inPage].toSorted()).toEqual(all.toSorted())

  const wrong: unknown[] = []
  for (const [action, [data, result]] of Object.entries(calls)) {
    const reply = await command(action, data)
    // Failures are gathered and soft checks go on, so one run reports everything that is wrong.
    // The action's name is compared along with its result, so that the message tells which one it
    // was.
    if (reply.code !== 0) wrong.push([action, reply.error])
    else if (result !== undefined) expect.soft([action, reply.result]).toEqual([action, result])
  }
  expect(wrong).toEqual([])
  // An unknown name must get a reply with a code of its own, or the page would wait for ever.
  expect(await command('unheard-of')).toMatchObject({ code: 10002 })
})

it('works with files from the page', async () => {
  const folder = join(client.profile, 'story')
  mkdirSync(folder)
  // Three million bytes, each of them 7, so that any piece of the file is known beforehand.
  writeFileSync(join(folder, 'big'), Buffer.alloc(3_000_000, 7))
  // All of it runs in one evaluation, because the callbacks, the streams and the stat object
  // cannot leave the page. The fields of the returned object are worked out from top to bottom,
  // each awaited before the next, so later ones build on the files of earlier ones.
  const found = await page.evaluate(async path => {
    const { cmdAsync } = renderer
    // Turns a callback into a promise. `done` is also passed as the error handler, so a failure
    // comes back as an unexpected value instead of leaving the story hanging.
    const ended = (start: (done: (value: unknown) => void) => unknown) => new Promise<unknown>(start)
    let bytes = 0
    // Creates the folder docs as well, which is why the listing right after it shows both big and
    // docs.
    cmdAsync('fs-ensureFileSync', { path: `${path}/docs/a.txt` })
    return {
      listed: cmdAsync('fs-readdirSync', { path }).result,
      isFolder: cmdAsync('fs-statSync', { path: `${path}/docs` }).result?.isDirectory(),
      missing: cmdAsync('fs-readFileSync', { path: `${path}/none` }).code,
      written: await ended(done =>
        cmdAsync('fs-writeFile', { path: `${path}/docs/a.txt`, data: '内容', callback: done }),
      ),
      text: cmdAsync('fs-readFileSync', { path: `${path}/docs/a.txt`, options: 'utf8' }).result,
      read: await ended(done =>
        cmdAsync('fs-createReadStream', {
          path: `${path}/big`,
          options: { start: 10, end: 2_000_009, highWaterMark: 700_000 },
          // The end of the range is included: from 10 to 2,000,009 are 2,000,000 bytes. With at
          // most 700,000 in a piece they arrive in three or more, so the lengths are added up.
          data: piece => (bytes += piece.length),
          end: () => done(bytes),
          error: done,
        }),
      ),
      zipped: await ended(done =>
        cmdAsync('fs-zip', {
          output: `${path}/all.zip`,
          directorys: [{ path: `${path}/docs` }],
          // Waits for the output to be closed, since the archive is unpacked a few steps later and
          // must be complete by then.
          close: () => done('closed'),
          error: done,
        }),
      ),
      made: await ended(done => cmdAsync('fs-mkdir', { path: `${path}/out`, callback: done })),
      unzipped: await ended(done =>
        cmdAsync('extract-zip', {
          path: `${path}/all.zip`,
          options: { dir: `${path}/out` },
          // Lists the target once unpacking is done. It holds a.txt directly: the archive contains
          // what is in docs, not the folder itself.
          success: () => done(cmdAsync('fs-readdirSync', { path: `${path}/out` }).result),
          error: done,
        }),
      ),
      empty: await ended(done => {
        // Asks for the innermost folder, so a missing parent would show here too. The callback
        // gets a plain boolean.
        const success = () => cmdAsync('fs-exists', { path: `${path}/a/b`, callback: done })
        cmdAsync('gen-empty-folder', { folderList: [{ path: `${path}/a/b` }], success })
      }),
      piece: await ended(done =>
        cmdAsync('fs-file-chunk', { path: `${path}/big`, options: { start: 1, end: 2 } }).result?.on(
          'data',
          piece => done([...piece]),
        ),
      ),
      free: await ended(done => cmdAsync('fs-unique-location', { path: `${path}/big`, callback: done })),
      removed: cmdAsync('fs-rm', { path: [`${path}/docs`, ''] }).code,
      gone: cmdAsync('fs-existsSync', { path: `${path}/docs` }).result,
    }
  }, folder)
  // A null from a write or from making a folder means that there was no error, while the missing
  // file gives a code instead of throwing. The piece from 1 to 2 has two bytes, as both ends
  // count. Since big exists, the free name is big(1). The empty path in the list for removal does
  // not keep docs from being removed.
  expect(found).toEqual({
    listed: ['big', 'docs'],
    isFolder: true,
    missing: 10003,
    written: null,
    text: '内容',
    read: 2_000_000,
    zipped: 'closed',
    made: null,
    unzipped: ['a.txt'],
    empty: true,
    piece: [7, 7],
    free: join(folder, 'big(1)'),
    removed: 0,
    gone: false,
  })
})

it('asks the desktop for the page', async () => {
  const file = join(client.profile, 'chosen.txt')
  writeFileSync(file, '')
  // The answer of a dialog comes through the callback, which resolves the promise, so the whole
  // object that the callback gets is compared.
  const choose = (action: 'dialog-showOpenDialog' | 'dialog-showSaveDialog') =>
    page.evaluate(name => new Promise(callback => renderer.cmdAsync(name, { callback })), action)
  // No one is there to choose, so the stage is told the answer before the dialog is asked for: a
  // list of files for opening, a single path for saving.
  await client.stage.answer([file])
  expect(await choose('dialog-showOpenDialog')).toEqual({ result: { canceled: false, filePaths: [file] } })
  await client.stage.answer(file)
  // The folder is given beside the path; chosen.txt lies directly in the profile, so that is the
  // folder expected.
  expect(await choose('dialog-showSaveDialog')).toEqual({
    result: { filePath: file, dirname: client.profile },
  })

  await page.evaluate(fullPath => {
    renderer.cmdAsync('shell-openItem', { fullPath })
    renderer.cmdAsync('shell-showItemInFolder', { fullPath })
    renderer.cmdAsync('clipboard-writeText', { text: '抄下' })
  }, file)
  // The three calls are made without waiting for them, so the stage is asked until all have
  // arrived. Opening a file and showing it in its folder are both noted under its path, hence
  // twice; other addresses opened earlier are filtered out.
  await expect
    .poll(async () => {
      const { opened, copied } = await client.stage.look()
      return [...opened.filter(one => one === file), copied]
    })
    .toEqual([file, file, '抄下'])
})

it('keeps its members, and takes new ones', async () => {
  const outcome = await page.evaluate(() => {
    // If the name were accepted, nothing would be thrown and this would be undefined, which the
    // comparison does not let pass.
    const taken = (() => {
      try {
        korvane.namespace('invoke', 1)
      } catch {
        return 'taken'
      }
    })()
    korvane.namespace('story', { a: 1 })
    // A function cannot be handed out of the page, so its type stands for it, and shows that the
    // refused attempt has not replaced it with 1.
    return [
      taken,
      typeof korvane.invoke,
      (korvane as unknown as { story: object }).story,
      korvane.browserInfo,
    ]
  })
  expect(outcome).toMatchObject(['taken', 'function', { a: 1 }, { browserType: 1040, browserMode: 8837 }])
  // The rejection inside the page comes through to the test, and its message has to name the
  // action that nobody answers.
  await expect(page.evaluate(() => korvane.invoke('nobody' as never))).rejects.toThrow('nobody')
})
