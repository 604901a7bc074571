import { envFlags } from '#common/appConfig'
import { imService } from './requests/imService'
import { resourceUploader } from './requests/resourceUpload'
import type { KWIMChat } from './types'

/** The file itself, or its small version. */
export type MediaType = 1 | 2

const isWebAddress = (path: string) => /^https?:\/\//i.test(path)

const attachmentOf = (address: string) =>
  URL.canParse(address) ? new URL(address).searchParams.get('attachId') : null

export function createFileManager(chat: KWIMChat, isPrivate = envFlags.privateStage) {
  const { resource } = imService(chat)

  /**
   * Where a stored file is downloaded, by its id or path. Web addresses stay as they are, but for those of a
   * private deployment that name a stored file: they may hold the token of an earlier day.
   */
  function getFileUrl(path: string | undefined, mediaType: MediaType = 1): string | undefined {
    if (!path) return
    if (path.startsWith('data:image/')) return path
    const isAddress = isWebAddress(path)
    const attachId = isAddress ? isPrivate && attachmentOf(path) : path
    if (!attachId) return path
    const downloader = chat.getUserNode()
    const query = { attachId, downloader, token: chat.getToken(), mediaType: String(mediaType) }
    return `${resource`download`}?${new URLSearchParams(query).toString()}`
  }

  /** What to store of an address that `getFileUrl` made: such an address holds the user's token. */
  function getFilePath(address: string): string {
    return (address.startsWith(resource`download`) && attachmentOf(address)) || address
  }

  return { getFileUrl, getFilePath, uploadResource: resourceUploader(chat) }
}

export type FileManager = ReturnType<typeof createFileManager>
