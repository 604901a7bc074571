import { pageActions } from '#common/pageActions'
import type { IMMessage } from '#im/cache/messages/message'

/** Lets the user choose a folder of the document library, if the file may go there. */
export async function saveToLibrary(message: IMMessage, entityType?: number) {
  const { data, from } = message
  await pageActions.validateFilesForAction({
    toValidateData: data.content,
    action: '转存',
    qz_id: from && 'spaceId' in from ? from.spaceId : undefined,
    entityType,
  })
  await pageActions.saveToLibrary({ entityType, message })
}
