/*
 * Carries out commands that a hosted page sends by name and hands the outcome to the page's
 * `callbackValue`. `runHostCommand` looks a name up first among the file commands, which depend on
 * the page's address, then among the others, which any page may send. Handlers return an answer, a
 * promise of one or nothing. Whatever they throw becomes an error answer, so they need no handling
 * of their own.
 */
import type { HostedPage, WebDialogOptions } from '#common/hostedPages'
import { type Fields, fieldsOf, isRecord, textOf } from '#common/json'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { askShell, bridge, reportUsage, runCommand } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import { isTrustedPage } from '#http'
import { picUpload } from '#http/callbacks/files'
import { fileFromPath } from '#web/base'
import { dispatchForPage } from '../openedByPages'

/** Nothing when the page gets no answer, or the screen around gives it. */
type Answer = { result?: unknown; error?: unknown } | void
type Command = (command: Fields, page: HostedPage) => Answer | Promise<Answer>

type LocalAction =
  | 'fs-existsSync'
  | 'fs-statSync'
  | 'fs-ensureFileSync'
  | 'fs-readFileSync'
  | 'fs-rm'
  | 'path-join'
  | 'path-resolve'

/** A file or path action of this page, whose answer is there at once. */
const local =
  (action: LocalAction): Command =>
  ({ path, paths, options }) => {
    // Just these three fields are passed on; whatever else the page put into its command stays
    // behind.
    const { result, error } = runCommand(action, { path, paths, options } as never)
    return { result, error }
  }

async function downloadFile(command: Fields): Promise<Answer> {
  const order = { id: crypto.randomUUID(), headers: {}, resume: false, keep: false, replaces: true }
  const place = { url: textOf(command.remote), path: textOf(command.savePath) }
  const { state } = await askShell('fs-download', { ...order, ...place })
  // The page gets its own command back either way, as result or as error, and can tell by it which
  // download is meant.
  return state === 'done' ? { result: command } : { error: command }
}

async function uploadFile({ data }: Fields): Promise<Answer> {
  const file = await fileFromPath(textOf(fieldsOf(data).path))
  if (!file) return { error: '读取本地文件失败' }
  // Both callbacks resolve the promise: a failed upload is an ordinary answer with `error` and
  // does not pass through the `catch` of `runHostCommand`.
  return new Promise(done => {
    void picUpload({ file, success: result => done({ result }), error: error => done({ error }) })
  })
}

/** They work with the user's files, and so are for pages of the service alone. */
const fileCommands: Record<string, Command> = {
  downloadFile,
  'extract-zip': async ({ path, options }) => {
    // The result is sent after the shell has finished; a rejection skips it and reaches the page
    // as an error.
    await askShell('extract-zip', textOf(path), textOf(fieldsOf(options).dir))
    return { result: true }
  },
  'upload-file': uploadFile,
  'fs-existsSync': local('fs-existsSync'),
  'fs-statSync': local('fs-statSync'),
  'fs-ensureFileSync': local('fs-ensureFileSync'),
  'fs-readFileSync': local('fs-readFileSync'),
  'fs-rm': local('fs-rm'),
  'path-join': local('path-join'),
  'path-resolve': local('path-resolve'),
}

const levels = ['debug', 'info', 'warn', 'error'] as const

const commands: Record<string, Command> = {
  'print-log': ({ info }) => {
    const { level, data } = fieldsOf(info)
    // The level comes from the page, so it has to match the list before it picks a method of
    // `logger`. With another level, or without data, nothing is logged.
    const known = levels.find(name => name === level)
    if (data && known) logger[known]({ message: 'webview网页日志:', extra: { data } })
  },
  'select-member': async ({ data }) => ({
    result: await pageActions.selectMembersForWeb({ data: fieldsOf(data), isOriginal: true }),
  }),
  'schedule-edit': async ({ data }) => ({
    result: await pageActions.openScheduleEditor({ data: fieldsOf(data) }),
  }),
  'report-uba-analysis': ({ data }) => {
    reportUsage(data as never)
    return { result: { status: 0 } }
  },
  'preview-image': ({ data }) => {
    const body = {
      imgData: { imgs: [data], curImg: data, type: 'view_edit' },
      tenantId: vuexBridge.getTenantId(),
    }
    void bridge()?.dataSync.sendToPreview('dataSync.imageData', { body })
  },
  'get-locale': () => ({ result: vuexBridge.getLanguage().alias }),
  'open-url': ({ url }, { address, webPartition, userAgent, windowOpenArgs }) => {
    // `windowOpenArgs` is spread last, so its fields win over those set here.
    const data = {
      url: textOf(url),
      referrer: address(),
      partition: webPartition,
      userAgent,
      ...windowOpenArgs,
    }
    void pageActions.handleWebWindowOpen({ data })
  },
  'open-meeting': ({ data }, page) => void dispatchForPage(page.address(), fieldsOf(data)),
  'open-webview-dialog': ({ data }, page) => {
    // no other page covers the client without a way out
    const wayOut = isTrustedPage(page.address()) ? {} : { showHeader: true, maskClose: true }
    // The order matters: `wayOut` overrides the page's own choice, so `maskClose: false` from a
    // foreign page becomes true, and `fromWebview` is the asking page whatever the data says.
    const options = { ...(fieldsOf(data) as WebDialogOptions), ...wayOut, fromWebview: page }
    void pageActions.openWebDialog(options)
  },
}

/**
 * Names come from the page, so inherited ones such as `constructor` must count as unknown.
 */
const own = (table: Record<string, Command>, name: string) =>
  Object.hasOwn(table, name) ? table[name] : undefined

/** Errors do not cross; their text does. */
const plain = (error: unknown) => (error instanceof Error ? error.message : error)

/** Runs what a hosted page asks of the client, and answers it once. */
export async function runHostCommand(command: unknown, page: HostedPage): Promise<void> {
  // Without a record there is no message id to answer to.
  if (!isRecord(command)) return
  const [module, messageId] = [textOf(command.module), textOf(command.messageId)]
  const onFiles = own(fileCommands, module)
  // This has to come before the command runs. The page is told of the refusal, so it does not wait
  // in vain.
  if (onFiles && !isTrustedPage(page.address())) {
    logger.warn({ message: '拒绝网页访问本地文件', extra: { module } })
    return page.callbackValue(messageId, { error: `该页面无权使用 ${module}` })
  }
  const run = onFiles ?? own(commands, module)
  if (!run) return page.callbackValue(messageId, { error: `未知的命令: ${module}` })
  try {
    const answer = await run(command, page)
    // An answer object counts even if both its fields are undefined; only a handler that returns
    // nothing, as `open-url` does, leaves the page without a callback.
    if (answer) page.callbackValue(messageId, { result: answer.result, error: plain(answer.error) })
  } catch (error) {
    page.callbackValue(messageId, { error: plain(error) })
  }
}
