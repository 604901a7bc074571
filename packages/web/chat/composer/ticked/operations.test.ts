import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ForwardTarget } from '#common/actions/forwarding'
import { pageActions } from '#common/pageActions'
import { serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import { messageStage } from '#web/message/testing/messageStage'
import { collectTicked, deleteTicked, downloadTicked, forwardMerged, forwardOneByOne } from './operations'

let stage: ReturnType<typeof messageStage>
const close = vi.fn()
const targets: ForwardTarget[] = [
  { member_id: '1003', type: 'chat', name: '王五' },
  { id: 'g1', type: 'groupchat', groupName: '项目组' },
]
const file = (fid: string) => ({ contentType: 4, content: { fid, name: `${fid}.md`, path: fid } })

beforeEach(() => {
  stage = messageStage()
  close.mockReset()
  pageActions.pickForwardTargets.ownedBy(async () => () => targets)
  pageActions.sendForwardNote.ownedBy(async () => () => {})
  pageActions.validateFilesForAction.ownedBy(async () => ({ toValidateData }) => ({
    validateData: (toValidateData as { fid?: string }[]).filter(({ fid }) => fid !== 'secret'),
  }))
})
afterEach(() => vi.restoreAllMocks())

/** Ticked from the last to the first. */
const tick = (...messages: { id: string }[]) => ({
  ids: messages.map(({ id }) => id).toReversed(),
  entity: KWIMCache.getRosterManager().get('1002'),
  entityType: 2,
  close,
})
const shown = () => document.body.textContent

it('sends on one by one in their order what may go, a relay as the text that it shows', async () => {
  const relay = { isSolitaire: true, title: '#接龙 羽毛球', solitaireList: [{ content: '赵六' }] }
  const ticked = tick(
    stage.message('theirs', { content: '第一' }),
    stage.message('theirs', { content: '#接龙', extend: { customData: JSON.stringify(relay) } }),
    stage.message('theirs', file('secret')),
    stage.message('theirs', {
      content: '图文',
      extend: { extend_type: 'imageTextMessage', customData: '{}' },
    }),
  )
  const sent = vi.spyOn(KWIMCache.getMessageManager(), 'sendMessage')
  sent.mockImplementation(async ({ to, success, error }) =>
    to === 'g1' ? error?.() : success?.(stage.message('mine')),
  )
  await forwardOneByOne(ticked)
  const toPerson = sent.mock.calls.flatMap(([{ to, body }]) => (to === '1003' ? [body] : []))
  expect(toPerson).toMatchObject([
    { content: '第一' },
    { content: '#接龙 羽毛球\n\n1、赵六' },
    { content: '图文', extend: { extend_type: 'imageTextMessage' } },
  ])
  expect(toPerson[1]).not.toHaveProperty('extend')
  expect(close).toHaveBeenCalledOnce()
  expect(shown()).toContain('已转发给 王五')

  sent.mockImplementation(async ({ error }) => error?.())
  await forwardOneByOne(ticked)
  expect(shown()).toContain('转发失败')
})

it('sends nothing on before the file above it, whose copy takes its time', async () => {
  const copies: (() => void)[] = []
  const copyOf = (fid: string) => ({ fromFidData: { [fid]: { fid: `copy of ${fid}` } } })
  pageActions.forwardFile.ownedBy(async () => ({ fids }) => {
    if (fids[0] === 'refused') throw new Error('不可转发')
    return new Promise(done => void copies.push(() => done(copyOf(fids[0]!) as never)))
  })
  pageActions.pickForwardTargets.ownedBy(async () => () => targets.slice(0, 1))
  const sent = vi.spyOn(KWIMCache.getMessageManager(), 'sendMessage')
  sent.mockImplementation(async ({ success }) => success?.(stage.message('mine')))
  const files = ['a', 'refused', 'b'].map(fid => stage.message('theirs', file(fid)))
  const done = forwardOneByOne(tick(...files, stage.message('theirs', { content: '见上面的文件' })))
  await vi.waitFor(() => expect(copies).toHaveLength(2))
  copies[1]!()
  await stage.settle()
  expect(sent).not.toHaveBeenCalled()
  copies[0]!()
  await done
  expect(sent.mock.calls.map(([{ body }]) => body)).toMatchObject([
    { content: { fid: 'copy of a' } },
    { content: { fid: 'copy of b' } },
    { content: '见上面的文件' },
  ])
  expect(shown()).toContain('不可转发')
})

it('sends on as one record, and tells only of those who got it', async () => {
  const merge = vi.fn(() => targets.slice(1))
  pageActions.mergeForwardWithFiles.ownedBy(async () => merge)
  await forwardMerged(tick(stage.message('theirs'), stage.message('mine')))
  expect(merge.mock.calls).toMatchObject([[{ members: targets, messages: [{ id: 'm1' }, { id: 'm2' }] }]])
  expect(shown()).toContain('已转发给 项目组')

  pageActions.pickForwardTargets.ownedBy(async () => () => [])
  await forwardMerged(tick(stage.message('theirs')))
  expect([merge.mock.calls.length, close.mock.calls.length]).toEqual([1, 1])
})

it('names for the choice of receivers what has not been taken back meanwhile', async () => {
  const pick = vi.fn(() => [])
  pageActions.pickForwardTargets.ownedBy(async () => pick)
  const ticked = tick(
    stage.message('theirs', { content: '别外传' }),
    stage.message('theirs', { content: '好' }),
  )
  KWIMCache.getMessageManager().updateRevokeMessage('m1', '1002')
  await forwardMerged(ticked)
  expect(pick).toHaveBeenCalledExactlyOnceWith('李四:好')
})

it('saves files and pictures by their messages, wherever the rows are, but no stickers', async () => {
  const download = vi.fn(() => undefined)
  pageActions.downloadIMFile.ownedBy(async () => download)
  await downloadTicked(
    tick(
      stage.message('theirs', file('plan')),
      stage.message('theirs', { contentType: 8, content: { path: 'p', name: 'p.png' } }),
      stage.message('theirs', { contentType: 8, content: { path: 's', isSticker: true } }),
      stage.message('theirs'),
    ),
  )
  await vi.waitFor(() => expect(download).toHaveBeenCalledTimes(2))
  expect(download.mock.calls).toMatchObject([[{ fileInfo: { fid: 'plan' } }], [{ fileInfo: { path: 'p' } }]])
})

it('keeps them as one favourite in the order of time, and deletes them after a question', async () => {
  const add = vi.spyOn(serviceApi.collection, 'addCollections').mockResolvedValue({})
  const ticked = tick(stage.message('theirs', { content: '一' }), stage.message('mine', { content: '二' }))
  await collectTicked(ticked)
  expect(add.mock.calls).toMatchObject([[{ favType: 8, objType: 170, content: '李四:一\n张三:二\n' }]])

  const remove = vi.spyOn(KWIMCache.getMessageManager(), 'removeMessage')
  deleteTicked(ticked)
  expect(remove).not.toHaveBeenCalled()
  const ok = [...document.querySelectorAll('button')].find(
    ({ textContent }) => textContent?.trim() === '确定',
  )
  ok?.click()
  expect(remove.mock.calls).toMatchObject([
    [
      {
        chatId: '1002',
        packetIds: [
          { packetId: 'm2', version: 2 },
          { packetId: 'm1', version: 1 },
        ],
      },
    ],
  ])
})
