import { type Fields, fieldsOf, fromJson, isRecord, own, textOf } from '#common/json'
import { openAddress } from '#common/openAddress'
import { Toast } from '#web/base/components/toast/toast'
import { type Launched, launch } from '#web/base/launch'
import ProgressToast from '../cards/parts/ProgressToast.vue'
import { previewImage } from '../facade/previewImage'
import { act } from '../facade/requests'
import type { Request } from '../http'
import { getLanguage } from '../language'
import { pageText } from '../pageText'
import { goBack, goTo } from '../route'
import { preferences, storageOf } from '../util/values'
import { pemmoLight } from './pemmoLight'
import { permissionNames } from './permissionNames'
import { askPortal } from './portal'
import { serverAPI } from './serverAPI'

interface Trio {
  success?: (answer?: unknown) => void
  fail?: (error?: unknown) => void
  complete?: () => void
}

type Answer = (answer?: unknown, error?: unknown) => void

/** The container's calls end in three ways; the last one is always told. */
function tell({ success, fail, complete }: Trio, answer: Promise<unknown>) {
  void answer
    .then(
      value => success?.(value),
      (error: unknown) => fail?.(error),
    )
    .finally(() => complete?.())
}

const outcomeOf = async (work: () => unknown) => work()

async function getUserVLTInfo() {
  const user = fieldsOf((await askPortal('layout2/index')).userInfo)
  return {
    tenant_id: user.tenant_id,
    userName: user.name,
    vlt_userid: user.vlt_user_id,
    avatar: user.avatar,
    isAdmin: user.admin === true ? 1 : 0,
  }
}

async function gainUserInfo() {
  const { qzId, qzName, memberId } = await askPortal('user/userCodeV2/qzInfo').catch((reason: unknown) => {
    throw isRecord(reason) && 'code' in reason ? reason.data : reason
  })
  return { qzId, qzName, muid: memberId }
}

async function ask2(message: string, title: string, buttons: string[], isAlert: boolean) {
  const { confirm } = await import('#web/base/components/confirm/confirm')
  return new Promise<{ buttonIndex: number }>(done =>
    confirm({
      title,
      message,
      noCancel: isAlert,
      btnCancelText: buttons[0],
      btnOkText: buttons[1],
      success: () => done({ buttonIndex: isAlert ? 1 : 2 }),
      error: () => done({ buttonIndex: 1 }),
    }),
  )
}

/** An address of the web, and none that would start a program. */
function openTabLayout({ url }: { url: string }) {
  const address = openAddress(url)
  if (address) window.open(address)
}

const openWin = ({ url }: { url: string }) => (url.includes('//') ? openTabLayout({ url }) : goTo(url))

const choices = () => [pageText('取消'), pageText('确定')]

const places = { top: 'top', middle: 'middle', bottom: 'bottom' } as const
const idle = () => {}
/** What has a meaning in the mobile container alone; callers do not ask first. */
const withoutMeaning = [
  'requestPermission',
  'getPicture',
  'setStatusBarStyle',
  'setInterfaceStyle',
  'setWinAttr',
  'setFocus',
  'execScript',
  'openFrame',
  'openChatByUserId',
  'openChatByGroupId',
  'vibrateShort',
  'addEventListener',
  'sendEvent',
]

let progress: Launched<object> | undefined

/** Files of packages, and whether they are here. */
const files = {
  exist: (file: { path: string }, answer: Answer) =>
    void serverAPI.exist(file).then(answer, (error: unknown) => answer(undefined, error)),
  existSync: () => Promise.reject(new Error('该 serverAPI 暂未实现')),
}
const modules: Readonly<Record<string, object>> = { pemmoLight, fs: files }

/** The container's interface, as cards of the service expect it on every device. */
export const api = {
  ...Object.fromEntries(withoutMeaning.map(name => [name, idle])),
  safeArea: { top: 0, bottom: 0 },
  pageParam: {},
  systemType: 'android',
  deviceId: `web-${crypto.randomUUID()}`,
  winName: 'root',
  frameName: '',

  toast: ({
    msg,
    location = 'bottom',
    duration = 2000,
  }: Fields & { location?: keyof typeof places; duration?: number }) =>
    void Toast({ message: textOf(msg), position: places[location], duration }),
  alert: ({ msg, title }: Fields, answer?: Answer) =>
    void ask2(textOf(msg), textOf(title), choices(), true).then(answer),
  confirm: ({ msg, title, buttons = choices() }: Fields & { buttons?: string[] }, answer?: Answer) =>
    void ask2(textOf(msg), textOf(title), buttons, false).then(answer),
  showProgress({ text, modal }: Fields) {
    progress?.close()
    progress = launch(ProgressToast, { text: textOf(text), modal: modal === true })
  },
  hideProgress: () => progress?.close(),
  previewImage,
  actionSheet: () => {
    throw new Error('Function not implemented.')
  },

  getPermissionName: (name: string) => permissionNames(getLanguage())[name] ?? name,
  hasPermission: ({ list }: { list: unknown[] }) => list.map(() => ({ granted: true })),

  openWin,
  openTabLayout,
  closeWin: goBack,

  getInterfaceStyle: () => (matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light'),
  getSystemInfo: ({ success }: Trio) =>
    success?.({
      brand: navigator.vendor,
      model: navigator.platform,
      system: navigator.platform,
      pixelRatio: devicePixelRatio,
      windowWidth: innerWidth,
      windowHeight: innerHeight,
      language: navigator.language,
      version: navigator.appVersion,
    }),
  getUserFontSize: ({ success }: Trio) => success?.({ level: '1' }),
  getUserVLTInfo: (trio: Trio) => tell(trio, getUserVLTInfo()),
  gainUserInfo: (trio: Trio) => tell(trio, gainUserInfo()),

  setStorage: ({ key, data, domain, ...trio }: Trio & { key: string; data: unknown; domain?: string }) =>
    tell(
      trio,
      outcomeOf(() => storageOf(domain).write(key, data)),
    ),
  getStorage: ({ key, domain, ...trio }: Trio & { key: string; domain?: string }) =>
    tell(
      trio,
      outcomeOf(() => storageOf(domain).read(key) ?? Promise.reject()),
    ),
  getPrefs({ key, sync }: { key: string; sync?: boolean }, answer?: Answer) {
    const text = preferences.textAt(key) ?? undefined
    const value = text && fromJson(text) === undefined ? text : preferences.get(key)
    if (sync) return value
    answer?.(value)
  },
  setPrefs: ({ key, value }: { key: string; value: unknown }) => preferences.set(key, value),
  removePrefs: ({ key }: { key: string }) => preferences.remove(key),

  require: (name: string) => own(modules, name),

  ajax(
    { url, method, headers, data, returnAll }: Request & { data?: unknown; returnAll?: boolean },
    answer: Answer,
  ) {
    const body = fieldsOf(data).body ?? data
    act({ url, method, headers, body }).then(
      reply => answer(returnAll ? { status: 200, data: reply } : reply),
      (error: unknown) => answer(undefined, error),
    )
  },
}
