import { isPreviewable } from '#common/fileKinds'
import type { HostedPage } from '#common/hostedPages'
import { type Fields, recordsOf, textOf } from '#common/json'
import { logger } from '#common/logger'
import { bridge } from '#common/shell'
import { isTrustedPage } from '#http'
import { mayPageOpen } from '#web/shared/openedByPages'
import { openLink } from '../openLink'
import { openSavedFile } from '../savedFiles'

export async function previewWebFile({ fileExtension, previewUrl, savePath }: Fields, page: HostedPage) {
  const path = textOf(savePath)
  const isShown = isPreviewable(textOf(fileExtension).replace('.', ''))
  if (!isShown && path && isTrustedPage(page.address())) return openSavedFile(path).catch(() => {})
  const url = textOf(previewUrl)
  if (mayPageOpen(page.address(), url)) await openLink({ url, startsProgram: true })
}

const from = ({ creator, creatorName, dateline, createTime, avatar }: Fields) => ({
  id: creator ?? '',
  name: creatorName,
  dateline: dateline ?? createTime,
  photo: avatar ?? '',
})

const picture = (id: number, image: Fields) => ({
  id,
  path: image.path || image.fileKey || '',
  name: image.name || image.fileName || '',
  type: image.type || image.fileExtension || '',
  size: image.size || image.fileSize || '',
  from: from(image),
})

export function previewWebPictures({ images, index }: Fields) {
  const first = Math.floor(Date.now() / 1000) * 1000
  const all = recordsOf(images)
  const place = Number(index) || 0
  const current = all[place]
  if (!current) return logger.info({ message: '构建图片预览数据异常', extra: { err: '没有图片' } })
  const curImg = picture(first + place, current)
  const imgs = all.flatMap((image, at) =>
    image.fileKey
      ? { ...picture(first + at, image), width: image.width ?? 200, height: image.height ?? 200 }
      : [],
  )
  const imgData = { imgs: imgs.length ? imgs : [curImg], curImg }
  void bridge()?.dataSync.sendToPreview('dataSync.imageData', { body: { imgData } })
}
