/*
 * Tests the search for messages and links in a chat, from the stored rows to the marked text on
 * the screen. Rows go into a test database, `look` starts a search and waits for it, and
 * `versions` reads which messages are listed. The list under test lives in `found`, which the link
 * test replaces with one of its own. A spy on the page query lets a test hold back or fail a
 * single read.
 */
import { mount } from '@vue/test-utils'
import { effectScope, watch } from 'vue'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, test, vi } from 'vitest'
import { until } from '#common/testing/until'
import { createTestCache } from '#im/cache/testing/testCache'
import { DBManager, connectDatabase } from '#im/database'
import { conversation } from '#im/database/testing/messages'
import { openDatabase } from '#im/database/testing/openDatabase'
import { readOn } from '#web/shared/paging/testing/readOn'
import { type ChatSearchHit, holdsLink, toHit } from './hits'
import LinkHit from './LinkHit.vue'
import SearchHit from './SearchHit.vue'
import { readLinks, readMessages } from './storedPages'
import { useHits } from './useHits'

let local: ReturnType<typeof openDatabase>
let message: typeof DBManager.message
let found: ReturnType<typeof useHits>

beforeEach(() => {
  setActivePinia(createPinia())
  local = openDatabase()
  const { cache } = createTestCache({ DBManager: local.DBManager })
  // Only messages of known senders become hits, so 1002 and 1003 need a name here.
  for (const [id, name] of [
    ['1002', '李四'],
    ['1003', '王五'],
  ])
    cache.getRosterManager().updateCache({ id, name })
  connectDatabase(local.host)
  message = DBManager.message
  // Without an implementation the spy passes calls on to the real query. Tests replace just the
  // next call, and later ones reach the database again.
  vi.spyOn(message, 'searchMessagePage')
  found = effectScope().run(() => useHits('g1', { readPage: readMessages }))!
})
afterEach(() => {
  vi.restoreAllMocks()
  local.close()
})

async function look(keyword: string) {
  found.search({ keyword, senderIds: [], days: [] })
  await readOn(found, 0)
}
const versions = () => found.hits.value.map(({ sessionVersion }) => sessionVersion)

it('marks the keyword in all that a link says, and shows the name of a file from its beginning', () => {
  const hit = {
    contentType: 4,
    showContent: '二零二六年第四季度产品研发部各小组预算汇总表.xlsx',
  } as ChatSearchHit
  const global = { stubs: { HitAvatar: true, HitHead: true } }
  const file = mount(SearchHit, { props: { hit, keyword: '预算' }, global })
  // The keyword stands far back in the name, yet the text is whole and not cut to begin near the
  // match.
  expect([file.text(), file.get('mark').text()]).toEqual([hit.showContent, '预算'])
  const link = { title: '预算说明', about: '各部门的预算，含差旅', icon: '', address: '' }
  const shared = mount(LinkHit, { props: { hit, link, keyword: '预算' }, global })
  expect(shared.findAll('mark').map(mark => mark.element.parentElement!.textContent)).toEqual([
    link.title,
    link.about,
  ])
})

it('reads on past messages that are not shown, and to the end of the history', async () => {
  // Versions 31 to 90 come from somebody unknown. The first page of 20 rows therefore shows
  // nothing, and the list must still not count as ended.
  const rows = conversation('g1', 90).map(row => ({ ...row, sender: row.sessionVersion > 30 ? '9' : '1002' }))
  await local.DBManager.message.insertMessage(rows)
  await look('第')
  expect([versions(), found.isEnd.value]).toEqual([[], false])
  await readOn(found)
  expect(versions()).toEqual(Array.from({ length: 30 }, (_, at) => 30 - at))
})

it('begins the newest search at once, and goes on where reading failed', async () => {
  await local.DBManager.message.insertMessage(conversation('g1', 30))
  const answers: (() => void)[] = []
  vi.mocked(message.searchMessagePage).mockImplementationOnce(async search => {
    await new Promise<void>(resolve => answers.push(resolve))
    return local.DBManager.message.searchMessagePage(search)
  })
  // Not awaited, since its answer is held back until the second search is done.
  void look('第2')
  await look('第30')
  answers[0]!()
  // Without this wait the check below could pass simply because the late answer had not arrived
  // yet.
  await until(
    'the first answer',
    () => vi.mocked(message.searchMessagePage).mock.settledResults[0]?.type === 'fulfilled',
  )
  expect(versions()).toEqual([30])

  await look('第')
  // The query reports a failure through its callback and does not throw. The 20 hits of the first
  // page have to survive it, and the retry adds the other 10.
  vi.mocked(message.searchMessagePage).mockImplementationOnce(async ({ error }) => void error?.('busy'))
  await readOn(found)
  expect([found.hasFailed.value, versions().length]).toEqual([true, 20])
  found.retry()
  await readOn(found)
  expect([found.hasFailed.value, versions().length]).toEqual([false, 30])
})

it('keeps the hits in their place while it looks for what has been stored since', async () => {
  const rows = conversation('g1', 60)
  // Stores versions 16 to 50, which are 35 rows in two pages.
  await local.DBManager.message.insertMessage(rows.slice(15, 50))
  await look('第')
  await readOn(found)
  const seen: number[] = []
  // A sync watcher sees every change of the hits, even one that is undone in the same tick. A list
  // that was emptied for a moment would show up as a length below 35.
  effectScope().run(() => watch(found.hits, hits => seen.push(hits.length), { flush: 'sync' }))
  await local.DBManager.message.insertMessage(rows)
  found.refresh()
  await readOn(found)
  expect([Math.min(...seen), versions().length]).toEqual([35, 60])
  // A search without conditions clears this list, and a refresh after it must not start reading.
  found.search({ keyword: '', senderIds: [], days: [] })
  found.refresh()
  expect([versions(), found.isLoading.value]).toEqual([[], false])
})

it('lists all links of a chat, and among other hits only those with a link', async () => {
  // The `extend` of a card is itself JSON in a string, so it has to be encoded twice.
  const card = (extend_type: string) =>
    JSON.stringify({ content: '报名', extend: JSON.stringify({ extend_type, url: 'https://a.example' }) })
  const rows = conversation('g1', 6)
  // These become versions 1 to 6. The third and fifth have no link, and the sixth may be seen by
  // 1003 only, which leaves 4, 2 and 1. Version 4 counts for the address in its text, so its hit
  // has no `link`.
  const given = [
    { matchText: '报名 http://a.example' },
    { matchText: '报名', content: card('shareMessage') },
    { matchText: '报名', content: card('cardMessage') },
    { matchText: '报名 https://a.example', content: card('cardMessage') },
    { matchText: '报名', content: '{' },
    { matchText: '报名', content: card('shareMessage'), visibles: '["1003"]' },
  ]
  await local.DBManager.message.insertMessage(rows.map((row, at) => ({ ...row, ...given[at] })))
  found = effectScope().run(() =>
    useHits('g1', { readPage: readLinks, isWanted: holdsLink, listsAll: true }),
  )!
  for (const keyword of ['', '报名']) {
    await look(keyword)
    expect(versions()).toEqual([4, 2, 1])
  }
  const addresses = found.hits.value.map(({ link }) => link?.address)
  expect(addresses).toEqual([undefined, 'https://a.example', undefined])
})

// One other reader is named in the notice, while several get a general one. A list with 1001 in it
// shows the file, as does a list that cannot be parsed. A row with `isVisible` set or an unknown
// sender gives no hit at all.
test.each([
  [{ visibles: '["1003"]' }, '该消息仅对王五可见'],
  [{ visibles: '["1003","1002"]' }, '不可见消息'],
  [{ visibles: '["1003","1001"]' }, '计划'],
  [{ visibles: '["10' }, '计划'],
  [{ isVisible: '1' }, undefined],
  [{ sender: '77' }, undefined],
])('shows a file with %j as %s', (given, text) => {
  const content = JSON.stringify({ content: { name: '计划.docx', size: 9, type: 'docx' } })
  const row = { ...conversation('g1', 1)[0], contentType: 4, content, matchText: '计划', ...given }
  const hit = toHit(row as never)
  expect(hit?.showContent.replace('[文件]', '')).toBe(text)
  expect(Boolean(hit?.file)).toBe(text === '计划')
})
