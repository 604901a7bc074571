/*
 * Streams a summary from the language service into reactive text, and reads that text into parts
 * to show. `write` replaces whatever request is running, the stream's callbacks fill `text` and
 * `pieces`, and `parts` is read anew from the whole text when it changes. While `isWriting` holds,
 * an unfinished mark at the end is held back. `request` tells the current stream from a replaced
 * one.
 */
import { computed, onBeforeUnmount, ref } from 'vue'
import { textOf } from '#common/json'
import { type StreamError, type StreamHandle, failureText, streamPromptTemplate } from '../chat/streams'
import type { CodedMember } from './codeMembers'
import { digestText } from './digestText'
import { readAnswer } from './readAnswer'

/** 1302: too many ask at once. */
function reasonOf({ code, data }: StreamError) {
  if (Number.parseInt(code, 10) === 1302) return digestText('大模型繁忙，请稍后重试')
  // A code wins over the message: the reader gets a general text with the code in it.
  if (code || typeof data !== 'string')
    return digestText('智能分析服务异常，请稍后重试。#<%=code%>', { code })
  return data === failureText ? digestText(failureText) : data
}

interface Options {
  /** By the letters that the model writes. */
  rosters: () => Readonly<Record<string, CodedMember>>
  onStart?: () => void
  onPiece?: () => void
  onEnd: () => void
  onError: (text: string) => void
  stream?: typeof streamPromptTemplate
}

/** Has the language service write a summary, piece by piece. */
export function useSummary({
  rosters,
  onStart,
  onPiece,
  onEnd,
  onError,
  stream = streamPromptTemplate,
}: Options) {
  const text = ref('')
  const isWriting = ref(false)
  /** As they came. */
  let pieces: string[] = []
  let request: StreamHandle | undefined

  function stop() {
    isWriting.value = false
    const running = request
    // Forgotten before the abort: if that calls back at once, `request` no longer equals `own`,
    // and a stopped summary reports neither end nor error.
    request = undefined
    running?.abort()
  }
  onBeforeUnmount(stop)

  function write(prompt: string) {
    stop()
    text.value = ''
    isWriting.value = true
    const own = stream({
      prompt,
      onStart: () => {
        text.value = ''
        pieces = []
        onStart?.()
      },
      onMsg({ result, finish }) {
        // `onEnd` may still follow this frame; `request` is cleared by then, so `finished` does
        // nothing a second time.
        if (finish) return finished()
        text.value += textOf(result)
        pieces.push(textOf(result))
        onPiece?.()
      },
      onError(error) {
        if (request !== own) return
        stop()
        onError(reasonOf(error))
      },
      // also without a last frame
      onEnd: () => finished(),
    })
    request = own

    function finished() {
      if (request !== own) return
      stop()
      // an end without a word is none
      if (text.value) onEnd()
      else onError(digestText(failureText))
    }
  }

  return {
    text,
    pieces: () => pieces,
    isWriting,
    parts: computed(() => readAnswer(text.value, rosters(), !isWriting.value)),
    write,
    stop,
  }
}
