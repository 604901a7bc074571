import { computed, ref, shallowRef } from 'vue'
import type { CategoryNode } from '../types'
import { allFirst, allSecond } from './allCategories'

/** Which category of the strip is chosen, on both levels. The marks on the records say the same. */
export function useStrip(list: () => CategoryNode[], report: (node: CategoryNode) => void) {
  const first = shallowRef<CategoryNode>()
  const second = shallowRef<CategoryNode>()
  const firstCateValue = computed(() => first.value?.value ?? allFirst)
  const secondCate = ref(allSecond)

  function mark(node: CategoryNode | undefined, selected: boolean) {
    if (node) node.selected = selected
  }

  function takeSecond(node?: CategoryNode) {
    mark(second.value, false)
    mark(node, true)
    second.value = node
    secondCate.value = node?.value ?? ''
  }

  function takeFirst(node: CategoryNode) {
    mark(first.value, false)
    mark(node, true)
    first.value = node
    takeSecond(node.children?.[0])
  }

  /** The parent says for the strip what was chosen below it, unless that is the whole of it. */
  const shownFor = (node: CategoryNode) =>
    node.value === firstCateValue.value && second.value && second.value.type !== 'cateAll'
      ? second.value
      : undefined

  return {
    firstCateValue,
    secondCate,
    getSelectItem: () => first.value,

    nameOf: (node: CategoryNode) => {
      if (node.value === firstCateValue.value) return (shownFor(node) ?? node).name
      return node.showName || node.name
    },
    countOf: (node: CategoryNode) => (shownFor(node) ?? node).count,

    choose(node: CategoryNode) {
      takeFirst(node)
      report(node)
    },
    chooseBelow(node: CategoryNode) {
      takeSecond(node)
      report(node)
    },

    /** From the list of all categories: an entry of the second level brings its parent along. */
    chooseAnywhere(node: CategoryNode) {
      const parent = list().find(({ children }) => children?.includes(node))
      if (parent) {
        takeFirst(parent)
        takeSecond(node)
      } else takeFirst(node)
      report(node)
    },

    setSelectItem(chosen?: CategoryNode, below?: CategoryNode) {
      first.value = chosen
      if (below || !chosen?.children?.length) takeSecond(below)
    },

    /** After categories have left the strip: the chosen one may be among them. */
    updateSelectValue(): boolean {
      const [head] = list()
      if (!head || list().some(({ value }) => value === firstCateValue.value)) return false
      takeFirst(head)
      report(head)
      return true
    },

    resetData() {
      mark(first.value, false)
      first.value = undefined
      second.value = undefined
      secondCate.value = allSecond
    },
  }
}
