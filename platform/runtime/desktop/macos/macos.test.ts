/*
 * Checks the macOS parts without starting their tools. Functions that read or build text get
 * samples, and those that would run a tool get a function with prepared answers in its place. The
 * file system is real, though: /tmp and the temporary folder have to exist, and /gone must not.
 */
import { tmpdir } from 'node:os'
import { describe, expect, it, test } from 'vitest'
import { askScript, createDialogs, openScript, saveScript } from '#runtime/desktop/macos/dialogs'
import { layoutOf } from '#runtime/desktop/macos/displays'
import { idleSeconds, isBattery } from '#runtime/desktop/macos/power'
import { readProcesses, readTime } from '#runtime/desktop/macos/processes'
import { createSignatureOf } from '#runtime/desktop/macos/signature'
import type { runTool } from '#runtime/desktop/runTool'

/**
 * Has the shape of a finished tool's result, so a test names only what matters to it.
 */
const answers = (code: number, stdout = '', stderr = '') => ({ code, stdout, stderr })

it('counts displays and the pointer from above', () => {
  const { displays, toPoint } = layoutOf([
    {
      id: 7,
      frame: { x: 0, y: 0, width: 1440, height: 900 },
      visibleFrame: { x: 0, y: 80, width: 1440, height: 795 },
      scale: 2,
    },
    {
      id: 9,
      frame: { x: 1440, y: 300, width: 1920, height: 1080 },
      visibleFrame: { x: 1440, y: 300, width: 1920, height: 1080 },
      scale: 1,
    },
  ])
  // The second display begins 300 above the lower edge of the first and is 1080 high, so its upper
  // edge is at 900 - 300 - 1080 = -480.
  expect(displays.map(({ bounds, primary }) => [bounds.x, bounds.y, primary])).toEqual([
    [0, 0, true],
    [1440, -480, false],
  ])
  // 900 - 80 - 795 = 25: what is left free at the top, while the 80 at the bottom only make the
  // area shorter.
  expect(displays[0]!.workArea).toEqual({ x: 0, y: 25, width: 1440, height: 795 })
  // 900 - 890 = 10 from above, and 10.4 is rounded to whole points.
  expect(toPoint({ x: 10.4, y: 890 })).toEqual({ x: 10, y: 10 })
})

describe('the team behind a bundle', () => {
  const described = (team: string) =>
    `Executable=/x\nAuthority=Developer ID\nTeamIdentifier=${team}\nSealed=2\n`
  // Each row holds the name of the case, the description of the signature, the exit code of the
  // verification and the expected answer. The second row differs from the first only in that code.
  it.each([
    ['signed by a team', described('ABCDE12345'), 0, { publisher: 'ABCDE12345', release: '8.6.0' }],
    ['changed since', described('ABCDE12345'), 1, undefined],
    ['signed by nobody known', described('not set'), 0, undefined],
    ['not signed', '/x: code object is not signed at all\n', 0, undefined],
  ])('is told when it is %s', async (_case, description, code, signature) => {
    const rules: string[] = []
    // Tells the calls apart by their arguments: -d asks for the description, read for the version,
    // and any other call is the verification, whose rule after -R is kept for the check below.
    const run: typeof runTool = async (_program, args) => {
      // The description is given as error output, which is where codesign writes it.
      if (args[0] === '-d') return answers(0, '', description)
      if (args[0] === 'read') return answers(0, '8.6.0\n')
      rules.push(args[args.indexOf('-R') + 1]!)
      return answers(code)
    }
    // The test's own path serves as a file that surely exists; its content plays no part, as the
    // answers are prepared.
    expect(await createSignatureOf(run)(import.meta.filename)).toEqual(signature)
    // Whoever signs may write any team into the signature; the certificate has to name it too.
    for (const rule of rules) expect(rule).toMatch(/anchor apple generic and .*"ABCDE12345"/)
  })
  // Even with a tool that reports success, the missing file itself must lead to the rejection.
  it('cannot be told of a file that is gone', async () => {
    await expect(createSignatureOf(async () => answers(0))('/gone')).rejects.toThrow('ENOENT')
  })
})

test('dialogs take texts as they are', async () => {
  const title = 'say "x" \\ & quit'
  // The first line only brings the dialog to the front, so the second is compared. Quotes and
  // backslashes are escaped, while the ampersand stays as it is within the text.
  expect((await openScript({ title, defaultPath: '/tmp/', multiple: true, filters: [] }))[1]).toBe(
    'set chosen to (choose file with prompt "say \\"x\\" \\\\ & quit" default location (POSIX file "/tmp/") with multiple selections allowed) as list',
  )
  expect((await openScript({ defaultPath: tmpdir(), folders: true }))[1]).toContain(
    `choose folder default location (POSIX file "${tmpdir()}")`,
  )
  // The folder /gone does not exist, so the place to begin is left out and the name remains.
  expect((await saveScript({ defaultPath: '/gone/a.txt' }))[1]).toBe(
    'POSIX path of (choose file name default name "a.txt")',
  )
  // The buttons are reversed, and 2 - 0 = 2 still points at the first one given.
  expect(askScript({ message: 'm', type: 'error', buttons: ['好', '取消'] })[1]).toBe(
    'button returned of (display dialog "m" buttons {"取消", "好"} default button 2 with icon stop)',
  )
  // Four is the smallest number that no longer fits into a box of buttons.
  expect(askScript({ message: 'm', buttons: ['1', '2', '3', '4'] }).join()).toContain('choose from list')
})

test('dialogs answer what was chosen, that nothing was, and why they failed', async () => {
  // Each dialog takes the next result, so the order here must match the order of the calls below.
  // The first path list has a line break within a name, which must not split it.
  const results = [
    answers(0, '/a b.txt\u{1F}/二\n.txt\u{1F}\n'),
    answers(1, '', '0:12: execution error: User canceled. (-128)\n'),
    answers(0, '取消\n'),
    answers(1, '', 'execution error: User canceled. (-128)\n'),
    answers(1, '', 'execution error: No user interaction allowed. (-1713)\n'),
  ]
  const { open, ask, askText } = createDialogs(async () => results.shift()!)
  const question = { message: '?', buttons: ['离开', '取消'], cancelled: 7 }
  // The third result names the second button, hence 1; the fourth is a cancelled dialog, hence the
  // 7 from the question.
  expect([await open({}), await open({}), await ask(question), await ask(question)]).toEqual([
    ['/a b.txt', '/二\n.txt'],
    [],
    1,
    7,
  ])
  // Only -128 means cancelled; another error number has to reach the caller.
  await expect(open({})).rejects.toThrow('-1713')

  results.push(answers(0, '确定\u{1F}张三\n'))
  expect(await askText({ message: '谁？', text: '', buttons: ['确定', '取消'] })).toEqual({
    pressed: 0,
    text: '张三',
  })
})

it('reads the times and the sizes of processes', () => {
  // The forms go from minutes up to days, and results are in milliseconds: 02-03:04:05 is 172800 +
  // 10800 + 240 + 5 = 183845 seconds.
  expect(['0:12.34', '04:05', '03:04:05', '02-03:04:05'].map(readTime)).toEqual([
    12_340, 245_000, 11_045_000, 183_845_000,
  ])
  // The path holds spaces, so it has to be taken as the rest of the line. The size is in units of
  // 1024 bytes: 20480 * 1024 = 20971520.
  const lines = `  501     1   0:12.34 02-03:04:05  20480 4915200 /Applications/My App.app/Contents/MacOS/My App\n`
  expect(readProcesses(lines)).toMatchObject([
    { pid: 501, parent: 1, title: 'My App', cpuTime: 12_340, physicalMemory: 20_971_520 },
  ])
})

it('reads the power and the last touch', () => {
  expect(isBattery("Now drawing from 'Battery Power'\n -InternalBattery-0\t85%; discharging")).toBe(true)
  expect(isBattery("Now drawing from 'AC Power'\n")).toBe(false)
  // The system counts in nanoseconds: 4203416000 are about 4.2 seconds, told as 4.
  expect(idleSeconds('    | |   "HIDIdleTime" = 4203416000\n')).toBe(4)
})
