import { defineStore } from 'pinia'
import { computed, shallowRef } from 'vue'
import { SCENE_PC_DIGEST_AI } from '#common/assistantPage'
import type { Fields } from '#common/json'
import { Toast } from '#web/base/components/toast/toast'
import { type Addressee, addressee, dividerFor, onceMore } from '../chat/addressee'
import { isScene } from '../environment'
import { pageText } from '../pageText'
import { __shared } from '../shared'
import type { AnswerItem, ButtonStatus, CardRecord, EntryMeta, Question } from '../types'
import { disableOldButtons } from '../util/answerList'
import { useInput } from './input'

type NewItem = Omit<AnswerItem, 'id'> & { id?: string }

/** Cards that the language model writes, until their entry has a status. */
const writers: unknown[] = ['StreamText', 'AICard', 'MultiAICard']

/** Stand where an answer is to come. */
const thinking: unknown[] = [0, 'AICard/LoadingDigest']

/** Entries that say who answers below them. */
const tellSpeaker: unknown[] = ['ISay', 'AICard/ISay', 'DividerCard']

const ofGreeting = ['hello-hi', 'hello-tips']
const isOfGreeting = ({ id }: AnswerItem) => ofGreeting.includes(id)

/** What the next start of the page goes on with. */
export interface KeptMessages {
  list: AnswerItem[]
  meta: Record<string, EntryMeta>
  btnStatus: Record<string, ButtonStatus>
}
/** So many entries of a long talk. */
const mostKept = 100

/** The conversation: questions, answers and what became of them. */
export const useMsgList = defineStore('msgList', () => {
  const list = shallowRef<readonly AnswerItem[]>([])
  const meta = shallowRef<Readonly<Record<string, EntryMeta>>>({})
  const btnStatus = shallowRef<Readonly<Record<string, ButtonStatus>>>({})
  /** The published robots. */
  const robotList = shallowRef<readonly Fields[]>([])

  const metaOf = (id?: string): Partial<EntryMeta> => meta.value[id ?? ''] ?? {}
  const isThinking = (item?: AnswerItem) => thinking.includes(item?.data.modelID ?? '')
  const isAnswering = (item?: AnswerItem) =>
    isThinking(item) || (writers.includes(item?.data.modelID ?? '') && !metaOf(item?.id).status)

  /** An answer is on its way: nothing new is asked meanwhile. */
  const isBusy = computed(() => isAnswering(list.value.at(-1)))

  /** A greeting alone is no talk. */
  const hasTalk = computed(() => !list.value.every(isOfGreeting))

  function mayGoOn() {
    if (isBusy.value) Toast({ message: pageText('请稍等，正在思考中...'), position: 'middle' })
    return !isBusy.value
  }

  const setMeta = (id: string, changes: Partial<EntryMeta>) => {
    const known = meta.value[id]
    if (known) meta.value = { ...meta.value, [id]: { ...known, ...changes } }
  }

  function append(item: AnswerItem) {
    list.value = [...list.value, item]
    meta.value = { ...meta.value, [item.id]: { index: list.value.length - 1 } }
  }

  /** The first answer takes the place of the thinking robot; the others follow. */
  function place(item: AnswerItem) {
    const last = list.value.at(-1)
    if (last && (isThinking(last) || (last.data.modelID === 'StreamText' && metaOf(last.id).noStream))) {
      list.value = [...list.value.slice(0, -1), { ...item, id: last.id }]
      // the question has marked all that stood there by then, also the thinking robot
      setMeta(last.id, { opened: false })
    } else append(item)
  }

  function addMsg({ id = crypto.randomUUID(), ...item }: NewItem) {
    const isDivider = item.data.modelID === 'DividerCard'
    if (isDivider && !mayGoOn()) return
    if (isDivider) append({ id, ...item })
    else place({ id, ...item })
    if (__shared.digestData) __shared.digestData.msgList = list.value
  }

  /** The question names a button of the last card: that one waits for its answer then. */
  function chosenCard({ msg }: Question) {
    // an answer that may be rated has its thumbs behind it
    const id = list.value.findLast(({ data }) => data.modelID !== 'FeedBack')?.id ?? ''
    if (!btnStatus.value[id]?.btnList.some(({ name }) => name === msg)) return ''
    setBtnStatus({ id, status: '1', btnName: msg })
    return id
  }

  /** Who answers at an entry's place: whoever was asked or chosen last above it. */
  function speakerAt(id?: string): Addressee | undefined {
    const until = list.value.findIndex(item => item.id === id) + 1 || undefined
    const to = list.value.slice(0, until).findLast(({ data }) => tellSpeaker.includes(data.modelID))?.data.to
    return to ? onceMore(to as Addressee) : undefined
  }

  /** Asks, unless an answer is still on its way. The question's bubble, `cards/ISay.vue`, sends it. */
  function addISay(question: Question, to = addressee()): boolean {
    disableOldButtons()
    if (!mayGoOn()) return false
    const modelID = isScene(SCENE_PC_DIGEST_AI) ? 'AICard/ISay' : 'ISay'
    const data = { needConfirm: chosenCard(question), ...question }
    const speaker = speakerAt()
    if (speaker && speaker.digitalCode !== to.digitalCode) {
      append({ id: crypto.randomUUID(), data: dividerFor(to) })
    }
    append({ id: crypto.randomUUID(), data: { modelID, data, to } })
    append({ id: crypto.randomUUID(), data: { modelID: 0 } })
    useInput().asked(question.msg)
    return true
  }

  function setBtnStatus({ id, status, btnName, btnList }: { id: string } & Partial<ButtonStatus>) {
    const known = btnStatus.value[id]
    const changed = {
      status: status || (known ? '0' : ''),
      btnName: btnName || known?.btnName || '',
      btnList: btnList?.length ? btnList : (known?.btnList ?? []),
    }
    btnStatus.value = { ...btnStatus.value, [id]: changed }
  }

  return {
    list,
    meta,
    btnStatus,
    robotList,
    isBusy,
    hasTalk,
    mayGoOn,
    addMsg,
    addISay,
    speakerAt,
    setMeta,
    setBtnStatus,
    setAllLoaded() {
      // each change writes the whole talk to the storage, photographs and all
      if (Object.values(meta.value).every(({ opened }) => opened)) return
      const opened = ([id, known]: [string, EntryMeta]) => [id, { ...known, opened: true }]
      meta.value = Object.fromEntries(Object.entries(meta.value).map(opened))
    },
    /** The messages for a summary are being gathered. What was asked stands there meanwhile, where anybody has asked. */
    awaitMessages(question?: CardRecord) {
      const id = crypto.randomUUID()
      if (question) append({ id, data: { ...question, isAwaited: true } })
      setMeta(id, { sent: true })
      append({ id: crypto.randomUUID(), data: { modelID: 'AICard/LoadingDigest', isAwaited: true } })
    },
    dropAwaited: () => void (list.value = list.value.filter(({ data }) => !data.isAwaited)),
    /** The conversation begins anew; its greeting stays. */
    forget: () => void (list.value = list.value.filter(isOfGreeting)),
    kept(most = mostKept): KeptMessages {
      const talk = list.value.filter(item => !isOfGreeting(item)).slice(-most)
      const entries = [...list.value.filter(isOfGreeting), ...talk]
      const ofEntries = <T>(records: Readonly<Record<string, T>>) =>
        Object.fromEntries(entries.flatMap(({ id }) => (records[id] ? [[id, records[id]]] : [])))
      return { list: entries, meta: ofEntries(meta.value), btnStatus: ofEntries(btnStatus.value) }
    },
    /** Nothing on its way is asked again: the service may have done it. Its place says that no answer has come. */
    restore(kept: KeptMessages) {
      meta.value = kept.meta
      btnStatus.value = kept.btnStatus
      this.setAllLoaded()
      list.value = kept.list.map(item =>
        isThinking(item) ? { ...item, data: { modelID: 'StreamText' } } : item,
      )
      for (const item of list.value)
        setMeta(item.id, isAnswering(item) ? { status: 'error' } : { sent: true })
      for (const [id, { status }] of Object.entries(btnStatus.value)) {
        if (status === '1') setBtnStatus({ id, status: '0' })
      }
    },
    setRobotList: (robots: readonly Fields[]) => void (robotList.value = robots),
  }
})
