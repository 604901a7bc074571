/*
 * Loads graph definitions and search results, keeps them as state and derives the entry, drawing
 * and address on show from them. load runs once at the start and again when the keyword or the
 * given groups change; it asks for the workbench first, then gets definitions and groups together,
 * and show resets the choice. The results sit in a shallow ref, so they have to be replaced, not
 * changed in place. As it registers watchers and an unmount hook, useGraph has to be called during
 * a component's setup.
 */
import { computed, onBeforeUnmount, ref, shallowRef, watch } from 'vue'
import type { Fields } from '#common/json'
import { newestRequest } from '#common/newestRequest'
import { logger } from '../log'
import { type Definitions, useDefinitions } from './definitions'
import type { GraphInputs } from './inputs'
import { graphOf } from './lists'
import { type GraphResultEntry, byId, personsIn, picturesOf, resultsOf } from './results'
import {
  type Access,
  type GraphNode,
  GraphRefusal,
  askChildren,
  askDefinitions,
  baseOf,
  columnOf,
  groupOf,
  isInAssistant,
  readKeyword,
  searchGraph,
} from './service'
import { type Workbench, askWorkbench } from './workbench'

/**
 * A missing syct counts as merged; only false, as a boolean or a text, turns it off.
 */
const isMerged = ({ syct }: GraphInputs) => syct !== false && syct !== 'false'

/** Answers a keyword by graphs, or shows those that the page has; one of them at a time. */
export function useGraph(inputs: GraphInputs) {
  const kgid = inputs.kgid || 'vpa'
  const state = ref<'idle' | 'loading' | 'ready' | 'failed'>('idle')
  const reason = ref('')
  const workbench = shallowRef<Workbench>({})
  const definitions = shallowRef<Definitions>({})
  const results = shallowRef<readonly GraphResultEntry[]>([])
  const index = ref(0)
  const selected = ref('')
  /** How far the children of each menu were turned. */
  const pages = ref<Record<string, number>>({})

  const entry = computed(() => results.value[index.value])
  const definition = computed(() => definitions.value[entry.value?.appId ?? ''])
  const graph = computed(
    () =>
      entry.value &&
      graphOf(entry.value, definition.value, {
        pages: pages.value,
        max: inputs.groupedData?.length ? -1 : inputs.max,
        isBare: inputs.showEdgeText === false,
        canUnfold: !isInAssistant(),
      }),
  )
  // A function and not a constant, because the base depends on the workbench, which load fills in
  // later.
  const access = (): Access => ({
    base: baseOf(inputs, workbench.value),
    getRequestHeader: inputs.getRequestHeader,
    requestFun: inputs.requestFun,
  })

  /** The whole graph on a page of the service. The question is written into its address twice over. */
  const address = computed(() => {
    const { query } = readKeyword(inputs.keyword ?? '')
    const path = `${isInAssistant() ? 'mobile/' : ''}front/${isMerged(inputs) ? 'syctsearch' : 'search'}`
    const appId = encodeURIComponent(entry.value?.appId ?? '')
    // The query "a b" becomes a%20b and then a%2520b, so one decoding still leaves an encoded
    // text.
    const search = encodeURIComponent(encodeURIComponent(query))
    const rest = `dcjudge=${inputs.dcjudge ? 1 : ''}&activeAppId=${appId}&search=${search}`
    return `${access().base}/${path}/${encodeURIComponent(kgid)}?${rest}`
  })

  const known = useDefinitions()
  onBeforeUnmount(known.leave)
  function fetchDefinitions() {
    const isOfMerged = isMerged(inputs)
    const key = JSON.stringify([access().base, kgid, isOfMerged, inputs.searchType, inputs.graphCode])
    return known.fetch(key, () => askDefinitions(access(), inputs, kgid, isOfMerged))
  }

  /** Tells the page which people the graph on show holds. */
  function tellPersons() {
    if (!inputs.switchGraph || !inputs.onGraphChange || !entry.value) return
    const data = entry.value.nodes
      .map(node => ({ id: node.id, user_id: columnOf(node, 'user_id') }))
      .filter(({ user_id }) => user_id)
    inputs.onGraphChange({ appId: entry.value.appId, data })
  }

  function show(found: readonly GraphResultEntry[]) {
    results.value = found
    index.value = 0
    selected.value = ''
    pages.value = {}
    state.value = 'ready'
    // The address is computed from the entry, so results and index must be set before this line.
    if (found.length) inputs.setActiveUrl?.(address.value)
  }

  /** The next question may speak of those whom this answer names. */
  function remember(text: readonly string[]) {
    if (!text.length) return
    const { query } = readKeyword(inputs.keyword ?? '')
    const kg = { entity_kind: 'meet_person', text, query_word: query, type: 'list' }
    const { pemmoRobot } = globalThis as { pemmoRobot?: { setConfig?: (attributes: object) => void } }
    if (inputs.onPersons) inputs.onPersons(kg)
    else pemmoRobot?.setConfig?.({ kg })
  }

  const latest = newestRequest()
  async function load(): Promise<void> {
    // This comes before any return or wait, so a newer load makes an older one give up even when
    // there is nothing left to ask.
    const isWanted = latest.begin()
    const given = inputs.groupedData ?? []
    if (!given.length && !inputs.graphFlag && !inputs.keyword) return void (state.value = 'idle')
    state.value = 'loading'
    try {
      workbench.value = await askWorkbench()
      const search = () => searchGraph(access(), inputs, kgid, isMerged(inputs), workbench.value)
      // Both need the base from the workbench, hence the wait above; they do not need each other.
      const [drawn, groups] = await Promise.all([
        fetchDefinitions(),
        given.length ? given.map((group: Fields) => groupOf(group)) : search(),
      ])
      if (!isWanted()) return
      definitions.value = drawn
      show(given.length ? picturesOf(groups) : resultsOf(groups, drawn))
      // Groups that the page brought along are not treated as an answer to a question: neither
      // remember nor onSearch is called for them, only tellPersons.
      if (given.length) return tellPersons()
      remember(personsIn(groups, drawn))
      inputs.onSearch?.(results.value, () => {})
    } catch (error) {
      // A late failure must not wipe the results of a newer load.
      if (!isWanted()) return
      logger.warn('知识图谱加载失败', { error })
      reason.value = error instanceof GraphRefusal ? error.message : ''
      results.value = []
      state.value = 'failed'
      if (!given.length) inputs.onSearch?.([], () => {})
    }
  }

  // With graphFlag set the getter stays an empty text, so a new keyword starts no load.
  watch(() => (inputs.graphFlag ? '' : inputs.keyword), load)
  // Compared as JSON, so a new array with the same content does not load again.
  watch(() => JSON.stringify(inputs.groupedData ?? []), load)
  void load()

  return {
    state,
    reason,
    workbench,
    definitions,
    definition,
    results,
    index,
    entry,
    graph,
    selected,
    address,
    access,
    load,
    choose(next: number) {
      if (next === index.value) return
      index.value = next
      selected.value = ''
      inputs.setActiveUrl?.(address.value)
      tellPersons()
    },
    /** The next of a menu's further children. Was one of the last chosen, the menu is now. */
    turnChildren(id: string) {
      pages.value = { ...pages.value, [id]: (pages.value[id] ?? 0) + 1 }
      // graph is computed anew on this read with the turned pages, so it tells whether the chosen
      // node is still drawn.
      const isThere = graph.value?.nodes.some(node => node.id === selected.value)
      if (selected.value && !isThere) selected.value = id
    },
    /** What hangs below a node takes the place of what stood around it. */
    async unfold(node: GraphNode) {
      const shown = entry.value
      if (!shown) return
      try {
        const { nodes, relations } = await askChildren(access(), shown.appId, node)
        // Another choice or a new load has replaced the entry meanwhile; the children would land
        // in the wrong picture.
        if (entry.value !== shown) return
        const above = shown.relations.find(({ targetId }) => targetId === node.id)
        const parent = shown.nodes.filter(({ id }) => id === above?.sourceId)
        // With P above N and the children A and B, the picture becomes P, N, A and B with N as its
        // centre. byId keeps the first of two items with the same id, so the nodes at hand win
        // over copies in the reply.
        const unfolded = {
          ...shown,
          nodes: byId([...parent, node, ...nodes]),
          relations: byId([...(above ? [above] : []), ...relations]),
          centres: [node.id],
        }
        // with makes a new array, which the shallow ref needs to notice the change.
        results.value = results.value.with(index.value, unfolded)
        selected.value = node.id
      } catch (error) {
        logger.warn('图谱下级节点加载失败', { error })
      }
    },
  }
}
