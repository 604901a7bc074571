/*
 * Checks the filter panel and the box of uploaders inside small parents that hold the state, as a
 * page would. What a child reports goes into a ref of the parent and comes back to it as a prop,
 * so the tests see the whole round.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { IMGroup } from '#im/cache/groups/group'
import { type FileFilter, emptyFilter } from './fileFilter'
import FileFilterPanel from './FileFilterPanel.vue'
import UploaderBox from './UploaderBox.vue'

test('the filter opens again with what was confirmed before', async () => {
  const filter = ref<FileFilter>(emptyFilter())
  const isOpen = ref(true)
  const view = mount(
    defineComponent(() => {
      // Confirming also closes the panel and so unmounts it. When it opens again, the filter prop
      // is all that the new panel can know of the earlier choice.
      const confirm = (chosen: FileFilter) => {
        filter.value = chosen
        isOpen.value = false
      }
      return () =>
        isOpen.value && h(FileFilterPanel, { filter: filter.value, group: new IMGroup(), onConfirm: confirm })
    }),
  )
  await view.find('.kind').trigger('click')
  await view.find('.theme-btn').trigger('click')
  expect(view.find('.kind').exists()).toBe(false)
  isOpen.value = true
  await view.vm.$nextTick()
  expect(view.find('.kind[aria-pressed=true]').exists()).toBe(true)
})

test('uploaders that do not fit are behind the dots, and all go at once', async () => {
  const uploaders = ref(
    ['张三', '李四', '王五', '赵六', '欧阳六六'].map((name, id) => ({ id: `${id}`, name })),
  )
  const onChange = (left: typeof uploaders.value) => (uploaders.value = left)
  const box = mount(() => h(UploaderBox, { uploaders: uploaders.value, onChange }))
  const names = () => box.findAll('.uploader').map(chip => chip.text())
  expect(names()).toEqual(['张三', '李四', '王五', '赵六'])
  await box.get('[aria-label=更多]').trigger('click')
  // Four chips stay in the box and the open menu lists all five uploaders, which makes nine.
  expect(names()).toHaveLength(9)
  await box.get('[role=menu] [aria-label="移除 张三"]').trigger('click')
  await box.get('[aria-label="移除 李四"]').trigger('click')
  // Three are left after two removals; they fit, so the dots are gone.
  expect([names(), box.find('[aria-label=更多]').exists()]).toEqual([['王五', '赵六', '欧阳六六'], false])
  await box.get('[aria-label=清空]').trigger('click')
  expect(box.text()).toBe('请选择上传者')
})
