import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { storage } from '#common/storage'
import { useMainStore } from '#web/base'
import { messageStage } from '#web/message/testing/messageStage'
import GroupAnnouncement from './GroupAnnouncement.vue'

enableAutoUnmount(afterEach)

interface Request {
  content?: string
  showTop?: boolean
  announceId?: string
  page?: number
  success: (reply?: object) => void
  error: (reason?: object) => void
}
const operations = ['addAnnounce', 'updAnnounce', 'delAnnounce', 'queryAnnouncePage'] as const
let stage: ReturnType<typeof messageStage>
/** What the service was asked, newest last. */
let asked: (Request & { name: string })[]

beforeEach(() => {
  storage.clear()
  stage = messageStage()
  asked = []
  for (const name of operations) {
    Object.assign(stage.answers.chat, {
      [name]: (options: Request) => void asked.push({ ...options, name }),
    })
  }
  vi.stubGlobal('scrollTo', () => {})
})

function open(role = 'owner', content = '周三走查') {
  stage.cache.getGroupManager().updateCache({
    id: 'g1',
    strong: true,
    announcement: { announceId: 'a2', content, creator: '1002.node', ts: 1, showTop: true },
    members: [{ id: '1001', affiliation: role }, { id: '1002' }],
  })
  const panel = mount(GroupAnnouncement, { props: { entity: stage.group }, attachTo: document.body })
  return panel
}
type Panel = ReturnType<typeof open>

const buttonsIn = () => [...document.querySelectorAll<HTMLElement>('button')]
async function press(label: string) {
  const button = buttonsIn().findLast(found =>
    [found.textContent.trim(), found.getAttribute('aria-label')].includes(label),
  )
  if (!button) throw new Error(`no button ${label}`)
  button.click()
  await flushPromises()
}
const write = (panel: Panel, text: string) => panel.get('textarea').setValue(text)
async function answer(reply?: object) {
  asked.at(-1)!.success(reply)
  await flushPromises()
}
const page = () => document.body.textContent

it('lets administrators write, and tells the others that they do', async () => {
  const panel = open('member')
  expect(panel.text()).toMatch(/李四置顶.*周三走查仅群管理员可编辑群公告/)
  expect(panel.findAll('[aria-label="更多"], .fs-btn')).toHaveLength(0)
  panel.unmount()
  const empty = open('admin', '')
  expect(empty.text()).toMatch(/暂无最新群公告发布群公告$/)
})

it('keeps what was written until the service has taken it', async () => {
  const panel = open()
  await press('新建')
  await write(panel, '改到周四')
  await press('完成')
  await press('发布')
  asked.at(-1)!.error({ msg: '内容不合规' })
  await vi.waitFor(() => expect(page()).toContain('内容不合规'))
  expect(panel.get('textarea').element.value).toBe('改到周四')

  panel.unmount()
  const again = open()
  expect(again.get('textarea').element.value).toBe('改到周四')
  await press('完成')
  await press('发布')
  expect(asked.at(-1)).toMatchObject({ content: '改到周四', showTop: true })
  await answer({ content: '改到周四' })
  expect(again.emitted('close')).toHaveLength(1)
  expect(page()).toContain('发布并置顶成功')
  again.unmount()
  expect(open().find('textarea').exists()).toBe(false)
})

it.each([
  ['改到周四', 1],
  ['改到周四下午', undefined],
])('takes what was published for done when only the answer was lost, and keeps %s', async (text, closed) => {
  const panel = open()
  await press('新建')
  await write(panel, '改到周四')
  await press('完成')
  await press('发布')
  asked.at(-1)!.error({ msg: `超时 ${text}` })
  await vi.waitFor(() => expect(page()).toContain(`超时 ${text}`))
  await write(panel, text)
  const announcement = { content: '改到周四', ts: 2, showTop: true }
  stage.cache.getGroupManager().updateCache({ id: 'g1', strong: true, announcement })
  await stage.settle()
  expect([panel.emitted('close')?.length, panel.find('textarea').exists()]).toEqual([closed, !closed])
})

it('changes the current announcement only when its text is another one', async () => {
  const panel = open()
  await press('编辑')
  await press('完成')
  expect(page()).not.toContain('确认是否更新')
  await write(panel, '周四走查')
  await press('完成')
  await press('确定')
  expect(asked).toMatchObject([{ name: 'updAnnounce', content: '周四走查', atAllUser: true, showTop: true }])
})

it('publishes beside an announcement that has come while the last one was edited, and changes nothing of it', async () => {
  const publish = (content: string) => {
    const announcement = { announceId: content, content, ts: 2, showTop: true }
    stage.cache.getGroupManager().updateCache({ id: 'g1', strong: true, announcement })
    return stage.settle()
  }
  const panel = open()
  await press('编辑')
  await publish('周五走查')
  // nothing was written yet
  expect(panel.get('textarea').element.value).toBe('周五走查')
  await write(panel, '周五走查，带电脑')
  panel.unmount()

  const later = open()
  await publish('走查取消')
  await press('完成')
  expect(page()).toMatch(/已有新的群公告.*走查取消/)
  await press('发布')
  expect(asked).toMatchObject([{ name: 'addAnnounce', content: '周五走查，带电脑' }])
  later.unmount()
})

it('asks before a click elsewhere ends what is being written, and keeps the click back', async () => {
  const panel = open()
  const elsewhere = document.body.appendChild(document.createElement('button'))
  const windowButton = document.body.appendChild(document.createElement('button'))
  windowButton.className = 'close-escape'
  const clicked = vi.fn()
  for (const button of [elsewhere, windowButton]) button.addEventListener('click', clicked)
  await press('新建')
  await write(panel, '草稿')
  windowButton.click()
  expect(clicked).toHaveBeenCalledOnce()
  elsewhere.click()
  await flushPromises()
  expect(clicked).toHaveBeenCalledOnce()
  await press('退出')
  expect(panel.text()).toContain('周三走查')
  // the button that has opened the panel closes it itself
  const header = document.body.appendChild(document.createElement('header'))
  header.className = 'chat-header'
  header.innerHTML = '<button aria-pressed="true"></button>'
  header.querySelector('button')!.click()
  expect(panel.emitted('close')).toBeUndefined()
  elsewhere.click()
  expect(clicked).toHaveBeenCalledTimes(2)
  expect(panel.emitted('close')).toHaveLength(1)
})

it('turns the pages of the history, and goes back when the last one has become empty', async () => {
  const panel = open()
  const list = (count: number, ...contents: string[]) => ({
    count,
    list: contents.map(content => ({ announceId: content, content, creator: '1003.node', ts: 1 })),
  })
  await press('历史群公告')
  asked.at(-1)!.error()
  await flushPromises()
  await press('重新加载')
  await answer(list(21, '旧一', '旧二'))
  expect(panel.text()).toContain('王五')
  await panel.findAll('.el-pager li').at(-1)!.trigger('click')
  expect(asked.at(-1)!.page).toBe(1)
  await answer(list(21, '最旧'))

  await panel.get('.past .words').trigger('click')
  await press('更多')
  await press('删除')
  await press('确定')
  expect(asked.at(-1)).toMatchObject({ name: 'delAnnounce', announceId: '最旧' })
  await answer()
  await answer(list(20))
  expect(asked.at(-1)!.page).toBe(0)
  await answer(list(20, '旧一'))
  expect(panel.text()).toContain('旧一')
  expect(panel.find('.el-pager').exists()).toBe(false)
})

it('goes straight to writing when a quick command has opened it', () => {
  useMainStore().update_shortcut_command('drumlet://groupNotice')
  expect(open().get('textarea').element.value).toBe('周三走查')
  expect(useMainStore().shortcutCommand).toBe('')
})
