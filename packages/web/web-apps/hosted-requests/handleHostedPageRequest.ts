import { type HostedPage, type HostedRequestType, isHostedRequest } from '#common/hostedPages'
import { type Fields, fieldsOf, textOf } from '#common/json'
import { openConversation } from '#common/openConversation'
import { pageActions } from '#common/pageActions'
import { buildSsoUrl } from '#http/ssoUrl'
import { mayPageOpen } from '#web/shared/openedByPages'
import { openLink } from '../openLink'
import { downloadWebFile, openDownloadedFile, openDownloadedFolder, sendDownloadFileList } from './downloads'
import { selectMembersForWeb } from './members'
import { previewWebFile, previewWebPictures } from './previews'

type Handler = (request: Fields, page: HostedPage) => unknown

const showWebUserCard: Handler = ({ memberId, vltUserId }) =>
  pageActions.showNameCard({
    id: textOf(memberId),
    vltUserId: textOf(vltUserId),
    send: true,
    callback: openConversation,
  })

async function openWindowWithSso({ url, tenantId }: Fields, page: HostedPage) {
  if (!mayPageOpen(page.address(), textOf(url))) return
  const tenant = textOf(tenantId)
  const signed = await buildSsoUrl({ url: textOf(url), tenant_id: tenant })
  await openLink({ url: signed, partition: `persist:${tenant}`, startsProgram: true })
}

const handlers: Record<HostedRequestType, Handler> = {
  showUserInfo: showWebUserCard,
  WRshowUserInfo: showWebUserCard,
  fileDownload: downloadWebFile,
  openFile: openDownloadedFile,
  openFolder: openDownloadedFolder,
  previewFile: previewWebFile,
  downloadFileList: sendDownloadFileList,
  previewPicture: previewWebPictures,
  openSelectionComponent: async ({ data }, page) =>
    page.postMessage(await selectMembersForWeb({ data: fieldsOf(data) })),
  openSchedule: ({ data }) => pageActions.openSchedulePage(fieldsOf(data)),
  openWin: openWindowWithSso,
}

/** What hosted pages ask of the client without waiting; answers go back as window messages. */
export async function handleHostedPageRequest({ request, page }: { request: Fields; page: HostedPage }) {
  if (isHostedRequest(request.type)) await handlers[request.type](request, page)
}
