import { claw } from './claw'
import { clientCertify } from './clientCertify'
import { collection } from './collection'
import { common } from './common'
import { contacts } from './contacts'
import { ding } from './ding'
import { file } from './file'
import { globalsearch } from './globalsearch'
import { group } from './group'
import { notifyCenterCache, todoCenterCache } from './incrementCaches'
import { lang } from './lang'
import { login } from './login'
import { meetingCenter } from './meetingCenter'
import { msgGroupCategory } from './msgGroupCategory'
import { navigation } from './navigation'
import { notifyCenter } from './notifyCenter'
import { permissionSet } from './permissionSet'
import { pictureOCR } from './pictureOCR'
import { pile } from './pile'
import { isError } from './serviceError'
import { sticker } from './sticker'
import { task } from './task'
import { todoCenter } from './todoCenter'
import { updater } from './updater'
import { workStatus } from './workStatus'

/** Every call to the service, by namespace. Each namespace is a module of its own beside this one. */
export const serviceApi = {
  isError,
  claw,
  clientCertify,
  collection,
  common,
  contacts,
  ding,
  file,
  globalsearch,
  group,
  lang,
  login,
  meetingCenter,
  msgGroupCategory,
  navigation,
  notifyCenter,
  notifyCenterCache,
  permissionSet,
  pictureOCR,
  pile,
  sticker,
  task,
  todoCenter,
  todoCenterCache,
  updater,
  workStatus,
}
