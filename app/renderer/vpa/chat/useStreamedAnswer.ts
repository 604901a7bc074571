import { computed, nextTick, onBeforeUnmount, ref, shallowRef } from 'vue'
import { throttleCall } from '#common/calls'
import { type Fields, fieldsOf, fromJson, recordsOf, textOf } from '#common/json'
import { execEvent } from '../facade/events'
import { useVpa } from '../facade/useVpa'
import { pageText, shownText } from '../pageText'
import { useMsgList } from '../store/messages'
import { usePageState } from '../store/page'
import { useSettings } from '../store/settings'
import { scrollToBottom } from '../util/answerList'
import { resolveHtmlAndText } from '../util/answerText'
import { processCallbackData } from '../util/callbacks'
import { continueTalk } from './addressee'
import { entriesOf, errorEntry, refusalOf } from './sendQuestion'
import { type ChatFrame, type StreamError, type StreamHandle, streamRobotChat } from './streams'

/** By what the service knows an answer that may be rated. */
const contextOf = ({ contextid, contextId, chatId }: Fields) =>
  textOf(contextid) || textOf(contextId) || textOf(chatId)

/**
 * The answer that comes piece by piece: it shows once it is whole, or as far as it came. The user cannot stop it; that is
 * for summaries (`useSummary`).
 */
export function useStreamedAnswer(id: string, { question, param: given, talk }: Fields) {
  const param = fieldsOf(given)
  const messages = useMsgList()
  const state = usePageState()
  const settings = useSettings()
  const { startSpeak, notify } = useVpa()
  /** "replaced": other entries take this one's place as soon as they are drawn. */
  const phase = ref<'sending' | 'generated' | 'error' | 'replaced'>('sending')
  const text = ref('')
  const error = shallowRef<StreamError>()
  const feedbackId = ref('')
  const similar = shallowRef<string[]>([])
  /** What stands in the bubble. Half an answer alone would pass for a whole one. */
  const shown = computed(() => {
    const reason = shownText(textOf(fieldsOf(error.value?.data).statusText))
    return [text.value, reason].filter(Boolean).join('\n\n') || pageText('抱歉，生成时发生错误')
  })
  let responses: Fields[] = []
  let stream: StreamHandle | undefined
  const follow = throttleCall(() => scrollToBottom(), 300)

  function end(result: 'generated' | 'error' | 'replaced', hasFailed = result === 'error') {
    if (phase.value !== 'sending') return
    phase.value = result
    if (text.value && settings.voiceOn === 'on') startSpeak(resolveHtmlAndText({ text: text.value }))
    state.isLoading = false
    const answer = { text: shown.value, feedbackId: feedbackId.value, similar: similar.value }
    messages.setMeta(id, { status: 'generated', answer })
    const button = textOf(param.needConfirm)
    if (button) messages.setBtnStatus({ id: button, status: hasFailed ? '0' : '2' })
    scrollToBottom(50)
  }

  /** It was no stream after all: entries take this one's place. */
  function becomePlain(reply: Fields) {
    const context = reply.feedback ? contextOf(reply) : ''
    const entries = entriesOf(reply)
    notify({ action: 'chat', to: 'h5', data: { code: '200', data: reply } })
    end('replaced', !entries.length)
    messages.setMeta(id, { noStream: true })
    if (entries.length) entries.forEach(messages.addMsg)
    else messages.addMsg(errorEntry())
    if (context) messages.addMsg({ data: { modelID: 'FeedBack', contextId: context } })
    continueTalk(textOf(talk), textOf(reply.chatId))
    execEvent('setMicOpen', reply.inContext === true)
  }

  function finish(frame: ChatFrame) {
    if (!text.value && responses.length) return becomePlain({ ...frame, responses })
    if (!text.value) return end('error')
    if (frame.feedback) feedbackId.value = contextOf(frame)
    if (Array.isArray(frame.similarQuestions)) similar.value = frame.similarQuestions.map(textOf)
    continueTalk(textOf(talk), textOf(frame.chatId))
    end('generated')
  }

  function hear(frame: ChatFrame) {
    if (frame.thoughtChainResponses) return
    text.value += textOf(frame.result)
    responses = [...responses, ...recordsOf(frame.responses)]
    if (frame.finish) finish(frame)
    else follow()
  }

  async function readReply(body: unknown) {
    try {
      const message = fromJson(await new Response(body as BodyInit).text())
      becomePlain(await processCallbackData({ status: true, message }))
    } catch (reason) {
      end('replaced', true)
      messages.setMeta(id, { noStream: true })
      messages.addMsg(errorEntry(refusalOf(reason)))
    }
    stream?.abort()
  }

  function fail(given: StreamError) {
    // the line may break behind the whole answer, which lacks nothing
    if (phase.value !== 'sending') return
    state.isLoading = false
    if (given.code === '-99') return void readReply(given.data)
    error.value = given
    // a refusal is told twice, and the second time says more
    void nextTick(() => {
      end('error')
      stream?.abort()
    })
  }

  function begin() {
    stream = streamRobotChat({
      prompt: textOf(question),
      param,
      onStart() {
        text.value = ''
        responses = []
        scrollToBottom()
      },
      onMsg: hear,
      onError: fail,
      // an end without a last frame leaves what has come
      onEnd: () => error.value || end(text.value ? 'generated' : 'error'),
    })
  }

  const { status, answer: known } = messages.meta[id] ?? {}
  if (status) {
    phase.value = 'generated'
    text.value = known?.text ?? ''
    feedbackId.value = known?.feedbackId ?? ''
    similar.value = known?.similar ?? []
  } else begin()
  onBeforeUnmount(() => stream?.abort())

  return { phase, feedbackId, similar, shown }
}
