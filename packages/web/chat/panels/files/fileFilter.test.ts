import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { IMGroup } from '#im/cache/groups/group'
import { type FileFilter, emptyFilter } from './fileFilter'
import FileFilterPanel from './FileFilterPanel.vue'

test('the filter opens again with what was confirmed before', async () => {
  const filter = ref<FileFilter>(emptyFilter())
  const isOpen = ref(true)
  const view = mount(
    defineComponent(() => {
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
