import { expectTypeOf, it } from 'vitest'
import type { InvokeChannels, PageMessages, ShellMessages, SyncChannels } from '#constant/channels'
import type { DataSyncChannel } from '#constant/dataSync'
import type { ipcChannel } from '#constant/ipcChannel'
import type { UpdateMessage } from '#constant/channels/update'
import type { Korvane, Renderer } from '#preload/bridge'

/** "browser({0}).x" as the types have it. */
type Filled<Channel> = Channel extends `${infer Head}{0}${infer Tail}` ? `${Head}${number}${Tail}` : Channel
type Named = Filled<(typeof ipcChannel)[keyof typeof ipcChannel]>
type Typed =
  | keyof (InvokeChannels & ShellMessages & SyncChannels & PageMessages)
  | DataSyncChannel
  | UpdateMessage['type']

// These say what must not compile: the type check is the test, nothing here runs.
it('gives every channel its types, and lets no page ask for what is not there', () => {
  expectTypeOf<Exclude<Named, Typed>>().toBeNever()
  const asks = async ({ invoke, dataSync }: Korvane, { cmdAsync, subscribeEvent }: Renderer) => {
    expectTypeOf(await invoke('win-isFocused')).toEqualTypeOf<boolean>()
    await invoke('browser(3).toggleDevTools')
    await invoke('win-show')
    // @ts-expect-error nobody knows this action
    await invoke('win-nothing')
    // @ts-expect-error a flag is no text
    await invoke('win-setFullScreen', { flag: 'yes' })
    // @ts-expect-error and it is needed
    await invoke('win-setFullScreen')
    // @ts-expect-error the picture window takes other data
    await dataSync.sendToPreview('dataSync.videoInfo', 1)
    expectTypeOf(cmdAsync('path-join', { paths: ['a'] }).result).toEqualTypeOf<string | undefined>()
    cmdAsync('win-getBounds', undefined, ({ result }) => result?.width)
    subscribeEvent('app-scheme-url', (_event, link) => expectTypeOf(link).toEqualTypeOf<string>())
  }
  expectTypeOf(asks).toBeFunction()
})
