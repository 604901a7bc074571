import { type FunctionalComponent, h } from 'vue'
import { SCENE_ROBOT_AI } from '#common/assistantPage'
import { confirm } from '#web/base/components/confirm/confirm'
import FsDialog from '#web/base/components/dialog/FsDialog.vue'
import { Toast } from '#web/base/components/toast/toast'
import { getEvn } from '../cards/chooseCard'
import MemberTile from '../cards/parts/MemberTile.vue'
import PageLink from '../cards/parts/PageLink.vue'
import PicturePreview from '../cards/parts/PicturePreview.vue'
import { isScene, jxEnv } from '../environment'
import * as vpa from '../facade'
import { useTranslation } from '../language'
import { type InputMode, useInput } from '../store/input'
import { api } from './api'
import { cardUtil } from './cardUtil'
import { initParam } from './initParam'

const Link: FunctionalComponent<{ to: string }> = ({ to }, { slots }) =>
  h(PageLink, { open: () => api.openWin({ url: to }) }, slots)
Link.props = ['to']

const tile = { display: 'inline-block', flex: 'none', width: '28px', height: '28px' }
const EmptyUserAvatar: FunctionalComponent = () =>
  h('span', { class: 'empty-avatar', style: tile }, [
    h(MemberTile, { name: initParam.userInfo?.name, useTwoStr: true }),
  ])

/** What the client's own cards have, and what only downloaded ones ask for. */
export const cardFacade = {
  ...vpa,
  getPlatform: () => jxEnv.platform,
  platform: jxEnv.platform,
  getEvn,
  isAIRobot: () => isScene(SCENE_ROBOT_AI),
  getVpaDomain: async () => initParam.host,
  getDomain: async () => initParam.juvHost || initParam.host,
  getSocialDomain: () => jxEnv.host || initParam.host,
  /** Controls to show things with. */
  ui: { Toast, Dialog: confirm, Popup: FsDialog, ImagePreview: PicturePreview },
  util: cardUtil,
  useTranslation,
  Link,
  EmptyUserAvatar,
  setInputMode: (mode: InputMode = 'mic') => useInput().setState({ mode }),
  get isSpeaking() {
    return vpa.isSpeaking()
  },
  _sendLog: (msg: string, data: unknown = null, type = 'info') =>
    window.parent.postMessage({ type, msg, data }, '*'),
}
