import { mount } from '@vue/test-utils'
import { ElDatePickerPanel, ElPagination } from 'element-plus'
import { expect, it } from 'vitest'
import { reactive } from 'vue'
import { emptyStore, vuexBridge } from '#common/vuexBridge'
import { installControls } from './controls'

it('speaks the language of the page, also after a change', async () => {
  const store = reactive({ ...emptyStore, language: { alias: 'zh_CN' } })
  vuexBridge.connect(store)
  const pager = mount(ElPagination, {
    props: { total: 60, layout: 'total' },
    global: { plugins: [{ install: installControls }] },
  })
  expect(pager.text()).toBe('共 60 条')
  store.language = { alias: 'en_US' }
  await pager.vm.$nextTick()
  expect(pager.text()).toBe('Total 60')
  vuexBridge.connect()
})

it('begins each week on Monday', () => {
  const calendar = mount(ElDatePickerPanel, { global: { plugins: [{ install: installControls }] } })
  expect(calendar.findAll('th').map(day => day.text())).toEqual(['一', '二', '三', '四', '五', '六', '日'])
})
