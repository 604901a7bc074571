import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { h } from 'vue'
import { enterEnvironment } from '../environment'
import { cardSurroundings } from '../testing/fakeVpa'
import CardWrapper from './CardWrapper.vue'

const fail = () => {
  throw new Error('broken')
}
const cards = {
  button: { render: () => h('button', { onClick: fail }, '预订') },
  drawing: { render: fail },
}
vi.mock('./chooseCard', () => ({
  getEvn: () => 'prod',
  chooseCard: async ({ data }: { data: { modelID: keyof typeof cards } }) => ({
    component: cards[data.modelID],
    props: {},
  }),
}))

it('keeps a card whose button fails, and replaces one that cannot be drawn', async () => {
  enterEnvironment({ language: 'zh_CN' })
  const draw = (modelID: string) =>
    mount(CardWrapper, { props: { item: { id: 'a', data: { modelID } } }, global: cardSurroundings().global })
  const shuttle = draw('button')
  await vi.waitFor(() => expect(shuttle.text()).toBe('预订'))
  await shuttle.get('button').trigger('click')
  expect(shuttle.text()).toBe('预订')
  expect(document.body.textContent).toContain('抱歉，该组件暂时不能提供服务。')

  const broken = draw('drawing')
  await vi.waitFor(() => expect(broken.text()).toBe('抱歉，该组件暂时不能提供服务。'))
})
