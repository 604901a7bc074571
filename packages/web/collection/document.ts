import { getImFileType } from '#common/fileKinds'
import { type Fields, textOf } from '#common/json'
import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { getShareInfo } from '#http/callbacks/cloudFiles'
import { MESSAGE_CONTENT_TYPE } from '#im/client'
import { type Favourite, getSpaceId } from './favourite'

/** Where a file lies that somebody shared from a library: maybe in another company's data centre. */
const shareOf = (shareCode: string) =>
  new Promise<Fields>(resolve => {
    const fail = (error?: unknown) => {
      logger.error({ message: '获取分享文件信息失败', extra: { error } })
      resolve({})
    }
    void getShareInfo({
      accessToken: vuexBridge.getLogonUser()?.token,
      shareCode,
      success: share =>
        share?.domainUrl
          ? resolve({
              shareDomainUrl: textOf(share.domainUrl),
              businessTenantId: textOf(share.ytenantId),
            })
          : fail(),
      error: fail,
    })
  })

/** What the pages of the document service are told of a saved file. */
export async function documentOf(favourite: Favourite): Promise<Fields> {
  const { data, content, entityType, chatType, chatId, group } = favourite
  const shareCode = textOf(content.fileShareCode)
  const isShared = Number(data.contentType) === MESSAGE_CONTENT_TYPE.SHAREFILE && shareCode
  return {
    ...content,
    ...(isShared && (await shareOf(shareCode))),
    shareCode,
    entityType,
    qzId: getSpaceId(favourite),
    // the conversation in which the owner can be asked for the right to change it
    collectionMessage: { chatType, groupId: chatId },
    imFileType: getImFileType({ chatType, group }),
  }
}
