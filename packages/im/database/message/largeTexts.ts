/*
 * Fetches message texts that lie in files, writes each into its `newMessage` row and then
 * announces it on the event bus. Requests come as completions, as stored rows or as a prepared
 * list with its own callback, and all of them end in `download`. There `running` is the shared
 * state: it drops a repeated request and lets a changed address replace the older one. The
 * built-in callback needs the row to be stored by the time the text arrives, otherwise it warns
 * and drops the text.
 */
import { $eventbus } from '#common/eventbus'
import { fieldsOf, fromJson } from '#common/json'
import { logger } from '#common/logger'
import { untilAnswered } from '#http/untilAnswered'
import { isRefused } from '#http/serviceError'
import type { MessageData } from '#im/client'
import { getMatchText } from '#im/client/messages/matchText'
import { withinReason } from '#im/client/messages/withinReason'
import type { DatabaseTools } from '../host'
import { selectByIds } from '../selectByIds'
import { contentText } from '../values'
import type { CompleteContent, CompletionMap, StoredMessage } from './records'

export type PendingContents = Record<string, CompleteContent & { needDownload: boolean }>

type OnDownloaded = (id: string, entry: CompleteContent, body: unknown) => unknown

interface Download {
  success: (answer: { status: number; data: unknown }) => void
  error: (reason: unknown) => void
}

/** Texts that were too long for a message lie in files. They are fetched beside, and never hold up the storing. */
export function largeTexts({ dbClient, manager, clock, getUserID, getFileUrl, http }: DatabaseTools) {
  /** One for each message. */
  const running = new Map<string, { url: string; cancel: AbortController }>()

  const storedMessages = (ids: readonly string[]) => selectByIds<StoredMessage>(dbClient, 'newMessage', ids)

  async function completeMessageContents(completions: CompletionMap = {}) {
    // An entry without `enable` counts as enabled; only an explicit false leaves it out.
    const candidates = Object.entries(completions).filter(([, entry]) => entry.enable !== false && entry.url)
    if (!candidates.length) return
    try {
      const stored = await storedMessages(candidates.map(([id]) => id))
      // A row without its text maps to '', which no candidate's address equals, so it is fetched.
      // With text stored from 'a', an entry for 'a' is skipped and one for 'b' is fetched; an id
      // without a row is fetched too.
      const complete = new Map(stored.map(row => [row.id, row.largeTextContent ? row.largeTextUrl : '']))
      const pending = candidates.map(
        ([id, entry]) => [id, { ...entry, needDownload: complete.get(id) !== entry.url }] as const,
      )
      // Not awaited, so the catch below covers the lookup, while failed downloads are logged in
      // `download`.
      messageContentDownloader(Object.fromEntries(pending), storeDownloadedContent)
    } catch (err) {
      logger.warn({ message: '消息内容补全任务失败', extra: { err } })
    }
  }

  /** Returns at once. */
  function messageContentDownloader(pending: PendingContents, onDone: OnDownloaded = () => {}) {
    for (const [id, entry] of Object.entries(pending)) if (entry.needDownload) download(id, entry, onDone)
  }

  function download(id: string, { url, ...entry }: CompleteContent, onDone: OnDownloaded) {
    const other = running.get(id)
    if (other?.url === url) return
    other?.cancel.abort()
    const own = { url, cancel: new AbortController() }
    running.set(id, own)
    const user = getUserID()
    // Compares the object, not the address: after a replacement or a change of user, a late answer
    // is no longer stored.
    const isWanted = () => running.get(id) === own && getUserID() === user
    const { signal } = own.cancel

    logger.info({ message: '开始下载消息内容', extra: { id } })
    untilAnswered(
      ({ success, error }: Download) =>
        void http.get(getFileUrl(url) ?? '', { signal, foreign: 'file' }).then(success, error),
      {
        async success({ status, data }) {
          try {
            if (status === 200 && isWanted()) {
              logger.info({ message: '下载消息内容成功', extra: { id } })
              await onDone(id, { url, ...entry }, data)
            } else logger.error({ message: '下载消息内容失败', extra: { id, status } })
          } catch (err) {
            // it could not be stored: whoever reads the message asks for it again
            logger.error({ message: '下载消息内容失败', extra: { id, err } })
          }
          // Deleted only after `onDone` has settled, so the same request made during storing is
          // still dropped. The check keeps a replaced download from removing its successor's
          // entry.
          if (isWanted()) running.delete(id)
        },
        error(err) {
          logger.error({ message: '下载消息内容失败', extra: { id, err } })
          // After any other error the entry stays, and further requests for the same address keep
          // returning early.
          if (isRefused(err)) running.delete(id)
        },
      },
      { event: `text of ${id}`, clock, isWanted },
    )
  }

  /** Asks for what these stored messages still lack. */
  function completeStored(rows: readonly StoredMessage[]) {
    for (const { id, isLargeText, largeTextUrl: url, largeTextContent } of rows) {
      if (isLargeText && url && !largeTextContent) download(id, { enable: true, url }, storeDownloadedContent)
    }
  }

  async function storeDownloadedContent(id: string, _entry: CompleteContent, body: unknown) {
    // Read anew after the download, because the content type and the fallback `matchText` come
    // from the row as it is now.
    const [row] = await storedMessages([id])
    if (!row) {
      logger.warn({ message: '数据库未查询到此消息', extra: { id } })
      return
    }
    const { content } = withinReason({ content: JSON.stringify(body), contentType: row.contentType })
    const largeTextContent = contentText(content)
    const words = fieldsOf(fromJson(largeTextContent))
    // A text that yields no search words keeps the `matchText` the row already had.
    const matchText = getMatchText({ ...words, contentType: row.contentType } as MessageData) || row.matchText
    // Awaited before the event, so listeners that read the row find the new text.
    await manager.update({
      tableName: 'newMessage',
      primaryId: 'id',
      data: [{ id, largeTextContent, matchText }],
    })
    const changedMsg = { ...row, largeTextContent }
    $eventbus.$emit('messageContentDownloaded', { data: body, changedMsg })
  }

  return { completeMessageContents, messageContentDownloader, completeStored }
}

export type LargeTexts = ReturnType<typeof largeTexts>
