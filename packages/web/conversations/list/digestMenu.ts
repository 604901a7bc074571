/*
 * Offers the right-click actions of a conversation row. openDigestMenu first rules out rows and
 * moments without a menu, then menuOf puts the items together from the state of the entry at that
 * time. A click on pin or mute goes through change, which hands digital assistants to a service
 * call and everything else to the profile manager. Removal is left to the caller, who passes it
 * in.
 */
import { EventName } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { askShell, hasShell } from '#common/shell'
import { isError, serviceApi } from '#http'
import { type Digest, KWIMCache, type Peer } from '#im/cache'
import { IMFoldDigest } from '#im/cache/digests/foldDigest'
import { type MenuItem, secondaryMenus, showContextMenu, useUserStore } from '#web/base'
import { tellUnless } from '#web/shared/reasonOf'

type Setting = 'stick' | 'mute'

/**
 * The service has its own names for the two settings. The chosen one becomes a computed key, so a
 * request carries only the setting that changes.
 */
const assistantFields = { stick: 'isTop', mute: 'isNoDisturb' } as const

/** The row follows when the service tells the cache. */
async function updateDigitalAiAssistant({ id }: Digest, setting: Setting, value: boolean) {
  const params = {
    sysid: id,
    tenantId: useUserStore().userInfo.tenant_id ?? '',
    [assistantFields[setting]]: value,
  }
  // A failure comes back as a value here, so it has to be tested for. It is logged, and the user
  // is told nothing.
  const result = await serviceApi.pile.setDigitalAiAssistant(params)
  if (isError(result)) logger.error({ message: '数字员工置顶免打扰设置异常', extra: { result, params } })
  else logger.info({ message: '数字员工置顶免打扰设置成功', extra: { params } })
}

/**
 * The first name turns a setting on, the second turns it off: stick with false gives cancelStick.
 */
const operations = { stick: ['stick', 'cancelStick'], mute: ['mute', 'cancelMute'] } as const

function change(entry: Digest, setting: Setting, value: boolean) {
  const { id, type } = entry
  if (type === 'digitalAiAssistantDigest') return void updateDigitalAiAssistant(entry, setting, value)
  const operation = operations[setting][value ? 0 : 1]
  const profiles = KWIMCache.getProfileManager()
  profiles[operation]({
    to: id,
    type: type || undefined,
    error: tellUnless(() => profiles.has(setting, id) === value),
    // Muting ends here. The event carries stick: true after unpinning too, and only cache tells
    // the two apart: false after pinning, true after unpinning.
    success(peer) {
      if (setting !== 'stick') return
      // what was just pinned is shown in its new place
      $eventbus.$emit('updateDigestList', { id: peer?.id ?? id, type, stick: true, cache: !value })
    },
  })
}

interface Offers {
  remove: () => void
  /** Some lists have an order of their own. */
  isPinnable?: boolean
}

/** What the user can do to a conversation in the list. */
function menuOf(entry: Digest, point: MouseEvent, { remove, isPinnable = true }: Offers): MenuItem[] {
  // Either field may be missing. It then counts as off, so the menu offers to turn it on and the
  // click sends true.
  const { stick, mute } = entry.from as Partial<
    Pick<Peer & { mute: boolean; stick: boolean }, 'mute' | 'stick'>
  >
  const pinning = { label: lang(stick ? '取消置顶' : '置顶'), click: () => change(entry, 'stick', !stick) }
  const settings = [
    ...(isPinnable ? [pinning] : []),
    { label: lang(mute ? '关闭免打扰' : '免打扰'), click: () => change(entry, 'mute', !mute) },
  ]
  // These rows can be pinned and muted, but neither put into a group nor removed from this menu.
  if (entry.type === 'digitalAiAssistantDigest' || KWIMCache.getConfig().isNotifyMessage(entry.id))
    return settings
  const { pageX, pageY } = point
  const options = { isShowSecondaryMenu: true, type: EventName.addCustomGroup, digest: entry, pageX, pageY }
  return [
    ...settings,
    ...(secondaryMenus.has(EventName.addCustomGroup) ? [{ label: lang('添加到分组'), options }] : []),
    { type: 'separator' },
    { label: lang('移除会话'), click: remove },
  ]
}

/** Opens the menu of a row. False when there is none, or when the window lies behind another one. */
export async function openDigestMenu(
  entry: Digest,
  point: MouseEvent,
  { closed, ...offers }: Offers & { closed: () => void },
): Promise<boolean> {
  // The checks that need no answer come first, so the shell is asked only for a row that can have
  // a menu.
  if (entry.type === 'todo' || entry instanceof IMFoldDigest || !hasShell()) return false
  if (!(await askShell('win-isFocused'))) return false
  showContextMenu(point, { menuTemplate: menuOf(entry, point, offers), closeCallback: closed })
  return true
}
