import { getLanguage } from '../../language'
import { type PageText, pageText } from '../../pageText'

/** How the attendance application answers. */
export const SignInCode = {
  /** There is no attendance application around the page. */
  OnDesktop: -2,
  Pending: -1,
  Sucess: 0,
  NoPlovikSign: 1,
  NoWorkShift: 2,
  IsFaceDetect: 3,
  NoLocationPermissions: 4,
  LocationFail: 5,
  NeedOpenBlueTooth: 6,
  OutPlovikSign: 7,
  NetWotkError: 8,
} as const

const texts: Readonly<Record<number, PageText>> = {
  [SignInCode.OnDesktop]: '电脑上无法打卡，请在手机上打卡',
  [SignInCode.NoPlovikSign]: '当前租户下尚未配置新考勤应用，无法为您打卡',
  [SignInCode.NoWorkShift]: '当前租户下缺少考勤规则，无法为您打卡',
  [SignInCode.IsFaceDetect]: '已开启人脸识别打卡，可前往考勤应用打卡签到',
  [SignInCode.NoLocationPermissions]: '您好，您尚未开启位置自动定位，是否要为您开启？',
  [SignInCode.LocationFail]: '获取定位失败，无法为您打卡',
  [SignInCode.NeedOpenBlueTooth]: '您尚未开启蓝牙，无法为您打卡',
  [SignInCode.OutPlovikSign]: '您好，当前地点不在内勤的范围区间内',
  [SignInCode.NetWotkError]: '接口报错，无法为您打卡',
}

/** Why there is no sign-in, where the code tells. */
export const signInText = (code: number): string => (texts[code] ? pageText(texts[code]) : '')

const weekdays = '日一二三四五六'

/** "12-21" of this year is a day with a name; anything else stays as it is. */
export function signInDay(day: string, year = new Date().getFullYear()): string {
  const date = new Date(`${year}-${day}T00:00`)
  if (Number.isNaN(date.getTime())) return day
  if (!/^\d\d?-\d\d?$/.test(day) || Number.isNaN(date.getTime())) return day
  if (!getLanguage().startsWith('zh')) {
    return date.toLocaleDateString('en-US', { weekday: 'long', month: 'long', day: 'numeric' })
  }
  return `${day.replaceAll('-', '月')}日·星期${weekdays[date.getDay()]}`
}
