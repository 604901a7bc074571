/** By the container's name: in English, Simplified and Traditional Chinese. */
const names: Readonly<Record<string, readonly [en: string, zhs: string, zht: string]>> = {
  camera: ['Camera', '相机', '相機'],
  contacts: ['Contacts', '通讯录', '通訊錄'],
  'contacts-r': ['Contacts Read', '通讯录读取', '通訊錄讀取'],
  'contacts-w': ['Contacts Write', '通讯录写入', '通訊錄寫入'],
  microphone: ['Microphone', '麦克风', '麥克風'],
  photos: ['Photos', '相册', '相冊'],
  'photos-w': ['Photos Write', '相册写入', '相冊寫入'],
  location: ['Location', '定位', '定位'],
  locationAlways: ['Location Always', '后台定位', '後台定位'],
  locationFullAccuracy: ['Location Full Accuracy', '精确定位', '精確定位'],
  notification: ['Notification', '通知', '通知'],
  calendar: ['Calendar', '日历', '日曆'],
  'calendar-r': ['Calendar Read', '日历读取', '日曆讀取'],
  'calendar-w': ['Calendar Write', '日历写入', '日曆寫入'],
  phone: ['Phone', '电话', '電話'],
  'phone-call': ['Phone Call', '直接拨打电话', '直接撥打電話'],
  'phone-r': ['Phone Read', '获取手机号码', '獲取手機號碼'],
  'phone-r-log': ['Phone Read Log', '读取通话记录', '讀取通話記錄'],
  'phone-w-log': ['Phone Write Log', '写入通话记录', '寫入通話記錄'],
  sensor: ['Sensor', '传感器', '傳感器'],
  sms: ['SMS', '短信', '短信'],
  'sms-s': ['SMS Send', '后台发送短信', '後台發送短信'],
  'sms-r': ['SMS Read', '读取短信', '讀取短信'],
  storage: ['Storage', '存储', '存儲'],
  'storage-r': ['Storage Read', '存储读取', '存儲讀取'],
  'storage-w': ['Storage Write', '存储写入', '存儲寫入'],
  'ble-scan': ['BLE Scan', 'BLE扫描', 'BLE掃描'],
  'ble-ad': ['BLE Ad', 'BLE广告', 'BLE廣告'],
  'ble-connect': ['BLE Connect', 'BLE连接', 'BLE連接'],
}
const places = { en: 0, zhs: 1, zht: 2 } as const

export function permissionNames(language: string): Readonly<Record<string, string>> {
  if (!Object.hasOwn(places, language)) return {}
  const place = places[language as keyof typeof places]
  return Object.fromEntries(Object.entries(names).map(([name, texts]) => [name, texts[place]]))
}
