/*
 * Turns the card element into a PNG data URL and either downloads it or sends it as an image
 * message to chosen targets. Saving and sharing draw through the same helper, so both give the
 * same picture. Sharing draws before the picker opens, and the picture then waits in the closure
 * of `onConfirm` until targets come back. A card that cannot be drawn is logged and told in a
 * toast, not thrown.
 */
import type { MemberPickerResult } from '#common/hostedPages'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { vuexBridge } from '#common/vuexBridge'
import { Toast, base64toFile } from '#web/base'
import { filterExecutiveMembers } from '#web/shared/forwarding/executiveMode'
import {
  type SelectedTarget,
  normalizeSelectedMembers,
  splitNoCommonTenantMembers,
} from '#web/shared/forwarding/targets'

/** The card as a PNG. Pictures that have not come are left out, and so keep nothing waiting. */
async function drawCard(card: HTMLElement): Promise<string> {
  // Loaded on demand, so the drawing library costs nothing until a card is drawn.
  const { toPng } = await import('html-to-image')
  // At a ratio of 4 the 344 by 390 card becomes a picture of 1376 by 1560 pixels.
  return toPng(card, {
    width: 344,
    height: 390,
    pixelRatio: 4,
    // A broken picture counts as `complete` too; its `naturalWidth` of 0 is what gives it away.
    filter: node => !(node instanceof HTMLImageElement) || (node.complete && node.naturalWidth > 0),
  })
}

export async function saveQrcode(card: HTMLElement, groupName: string): Promise<void> {
  try {
    const link = document.createElement('a')
    link.href = await drawCard(card)
    link.download = `${groupName}-${lang('二维码')}.png`
    link.click()
  } catch (error) {
    logger.error({ message: '保存二维码失败', extra: { error } })
    Toast(lang('保存二维码失败'))
  }
}

async function sendTo(targets: SelectedTarget[], picture: string, name: string) {
  const spaceId = vuexBridge.getLogonUser()?.qz_id
  const isSent = targets.map(({ id, member_id, type = 'chat' }) => {
    const to = id || member_id
    const file = base64toFile(picture, name)
    const target = to && { to, type, spaceId }
    return target && file && pageActions.sendImageMessage({ image: { file }, target }).catch(() => false)
  })
  // Each send turns its own rejection into false, so one failure neither stops the others nor
  // gives more than one toast.
  if ((await Promise.all(isSent)).includes(false)) Toast(lang('分享二维码失败'))
}

/** Lets the user choose who gets the card as a picture. */
export async function shareQrcode(card: HTMLElement, groupName: string): Promise<void> {
  const picture = await drawCard(card).catch((error: unknown) => {
    logger.error({ message: '分享二维码失败', extra: { error } })
  })
  if (!picture) return void Toast(lang('分享二维码失败'))

  function onConfirm(result: MemberPickerResult) {
    // Taken from the whole pick, before the executive filter narrows the targets.
    const strangers = splitNoCommonTenantMembers(result)
    filterExecutiveMembers(normalizeSelectedMembers(result), targets => {
      if (strangers.length) Toast(lang('因安全限制，部分用户可能无法接收到消息'))
      void sendTo(targets, picture!, `${groupName}_${lang('二维码')}.png`)
    })
  }
  await pageActions.openWebDialog({
    resourceType: 'selectMembers',
    meta: {
      crossTenant: 1,
      tabKeys: ['recentChat', 'deptMember', 'group', 'collaborationGroup'],
      maxSelectCount: 10,
      headTitle: lang('选择成员'),
      onConfirm,
    },
  })
}
