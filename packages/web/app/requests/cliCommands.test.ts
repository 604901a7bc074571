import { beforeEach, expect, it } from 'vitest'
import { pageActions } from '#common/pageActions'
import { FakeClock } from '#common/testing/fakeClock'
import { fakeShell } from '#common/testing/fakeShell'
import { createCliCommands } from './cliCommands'

const running = { tencentCode: 0, zhumuCode: 0 }
let leaving: { inMeeting: boolean } | { errorMessage: string }
const started: unknown[] = []
pageActions.startVideoMeeting.ownedBy(async () => options => void started.push(options))
pageActions.castByCommand.ownedBy(async () => options => void started.push(options))

let clock: FakeClock
let commands: ReturnType<typeof createCliCommands>
let answers: unknown[]

beforeEach(() => {
  Object.assign(running, { tencentCode: 0, zhumuCode: 0 })
  leaving = { inMeeting: true }
  started.length = 0
  answers = []
  clock = new FakeClock()
  const shell = fakeShell({
    'cli-command-result': result => answers.push(result) > 0,
    'inZhumuOrTencent-meeting': () => running,
    'tencent-leaveMeeting': () => leaving,
    'tencent-getCurrentMeetingInfo': () =>
      JSON.stringify({ data: JSON.stringify({ meeting_code: '123-456-789', meeting_url: 'https://m' }) }),
    'cut-screen': () => {},
  })
  commands = createCliCommands({ ask: shell.korvane.invoke, clock })
})

const run = (command: string, fields = {}) =>
  commands.dispatchCliCommand({ command, requestId: command, ...fields })

it('refuses what cannot be done now', async () => {
  await run('join-meeting')
  await run('end-meeting')
  running.zhumuCode = 1
  await run('create-meeting')
  await run('end-meeting')
  running.tencentCode = 1
  leaving = { errorMessage: 'x' }
  await run('end-meeting')
  leaving = { inMeeting: false }
  await run('end-meeting')
  expect(answers.map(answer => (answer as { code: string }).code)).toEqual([
    'CLI_MEETING_CODE_REQUIRED',
    'CLI_MEETING_NOT_IN_PROGRESS',
    'CLI_MEETING_ALREADY_IN_PROGRESS',
    'CLI_MEETING_NOT_IN_PROGRESS',
    'CLI_MEETING_END_FAILED',
    'CLI_MEETING_NOT_IN_PROGRESS',
  ])
  await commands.resolveCliMeetingFromJoin({ meeting_code: '1', meeting_url: 'u' })
  expect([started, answers.length]).toEqual([[], 6])
})

it('answers once the user is in the meeting, or has left it', async () => {
  await run('join-meeting', { joinUrl: 'https://j' })
  commands.resolveCliMeetingFromLeave()
  expect([started, answers]).toEqual([
    [{ openType: 1, inviteType: 1, meetingCode: 'https://j', joinUrl: 'https://j' }],
    [],
  ])
  await commands.resolveCliMeetingFromJoin({ meeting_code: '987 654', meeting_url: ' ' })
  running.tencentCode = 1
  await run('end-meeting')
  commands.resolveCliMeetingFromLeave()
  const place = { meetingCode: '987654', joinUrl: 'https://m', meetingAction: 'join', status: 'in_meeting' }
  expect(answers).toEqual([
    { ok: true, requestId: 'join-meeting', ...place },
    { ok: true, requestId: 'end-meeting', meetingAction: 'end', status: 'ended' },
  ])
})

it('hands one capture at a time over, and forgets one that the user left', async () => {
  await run('capture-screen')
  await run('screenshot')
  commands.resolveCliCaptureScreenResult('data:image/png;base64,')
  commands.resolveCliCaptureScreenResult('data:of the user')
  await run('screen-shot')
  commands.resolveCliCaptureScreenResult()
  await run('capture-screen')
  clock.advance(120_000)
  await run('screenshot')
  expect(answers).toEqual([
    { ok: false, code: 'CLI_CAPTURE_SCREEN_IN_PROGRESS', requestId: 'screenshot' },
    { ok: true, dataURL: 'data:image/png;base64,', requestId: 'capture-screen' },
    { ok: false, code: 'CLI_CAPTURE_SCREEN_FAILED', requestId: 'screen-shot' },
  ])
})

it('passes casts on, and leaves what it does not know to the shell', async () => {
  await run('start-cast', { code: '6887' })
  await run('stop-cast')
  await run('search-message')
  expect([started, answers]).toEqual([
    [{ code: '6887', requestId: 'start-cast' }],
    [{ ok: true, requestId: 'stop-cast' }],
  ])
})
