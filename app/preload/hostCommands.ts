interface Settling {
  done(value: unknown): void
  fail(reason: unknown): void
}

/** Functions cannot cross; everything around them can. */
function withoutFunctions(value: unknown): unknown {
  if (Array.isArray(value)) return value.filter(item => typeof item !== 'function').map(withoutFunctions)
  if (typeof value !== 'object' || value === null || Object.getPrototypeOf(value) !== Object.prototype)
    return value
  return Object.fromEntries(
    Object.entries(value)
      .filter(([, member]) => typeof member !== 'function')
      .map(([name, member]) => [name, withoutFunctions(member)]),
  )
}

/** Pages without a secure connection have no `randomUUID`. */
const randomText = () => crypto.getRandomValues(new Uint32Array(4)).join('-')

/** What a hosted page may ask of the page that shows it. */
export function createHostCommands(sendToHost: (channel: string, record: object) => void) {
  const pending = new Map<string, Settling>()

  const command =
    <Arguments extends unknown[]>(module: string, recordOf: (...args: Arguments) => object) =>
    (...args: Arguments) =>
      new Promise((done, fail) => {
        const messageId = randomText()
        const record = withoutFunctions(recordOf(...args)) as object
        sendToHost('call-host-module', { ...record, module, messageId })
        pending.set(messageId, { done, fail })
      })
  const onPath = (module: string) => command(module, (path: string, options?: unknown) => ({ path, options }))
  const onData = (module: string) => command(module, (data: unknown) => ({ data }))
  const onPaths = (module: string) => command(module, (...paths: string[]) => ({ paths }))

  return {
    /** Answers once; whoever answers a second time is not heard. */
    settle({ messageId, value, isError }: { messageId: string; value?: unknown; isError?: unknown }) {
      const settling = pending.get(messageId)
      pending.delete(messageId)
      if (isError) settling?.fail(value)
      else settling?.done(value)
    },
    members: {
      fs: {
        existsSync: onPath('fs-existsSync'),
        statSync: onPath('fs-statSync'),
        ensureFileSync: onPath('fs-ensureFileSync'),
        readFileSync: onPath('fs-readFileSync'),
        downloadFile: command(
          'downloadFile',
          ({ remote, savePath }: { remote: string; savePath: string }) => ({
            remote,
            savePath,
          }),
        ),
        remove: command('fs-rm', (path: string) => ({ path })),
      },
      logger: command('print-log', (info: { level: string; data: unknown }) => ({ info })),
      selectMember: onData('select-member'),
      openSchedulePanel: onData('schedule-edit'),
      reportUbaAnalysis: onData('report-uba-analysis'),
      uploadFile: onData('upload-file'),
      webLoaded: onData('web-loaded'),
      previewImage: onData('preview-image'),
      path: { join: onPaths('path-join'), resolve: onPaths('path-resolve') },
      extractZip: onPath('extract-zip'),
      context: { getLocale: command('get-locale', () => ({})) },
      cmd: command('cmd', (event: string, data: unknown) => ({ event, data })),
      openUrl: command('open-url', (url: string) => ({ url })),
      openMeeting: onData('open-meeting'),
      openWebviewDialog: onData('open-webview-dialog'),
    },
  }
}
