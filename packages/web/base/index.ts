export { kit } from './install'
export * from './store/index'

export { type ThemeType, themeType } from './theme/themeType'
export {
  type PortalTheme,
  applyPortalTheme,
  applyTheme,
  countThemes,
  followSavedTheme,
} from './theme/applyTheme'
export { applyZoomFactor, initZoomFactor } from './zoom'
export { pageQuery } from './pageQuery'
export { languageService } from './languageService'
export { isControlPopup, withinWindow } from './theme/controls'
export { type IconName, icons, isIcon } from './icons/table'
export { default as IconSymbol } from './icons/IconSymbol.vue'
export { pictures } from './pictures'
export { recordPictures } from './recordPictures'
export { EXPRESSION_IMAGES, PANEL_EXPRESSIONS } from './messageText/expressions'
export { URL_PATTERN, messageTextToHtml } from './messageText/messageTextToHtml'
export { beginningOf, longestPart, partsOf } from './messageText/parts'
export { formatMsgTime, langFilter, previewToHtml } from './messageText/preview'
export { ownMarkup, xssFilter } from '#common/xssFilter'

export {
  base64toFile,
  fileFromPath,
  fileNameExtension,
  isAllImageFiles,
  readFileAsDataUrl,
  sourceToFile,
} from './files/fileObjects'
export { makeImageThumbnails } from './files/thumbnails'
export { squareJpeg } from './files/squarePicture'

export { type Launched, type LaunchOptions, launch } from './launch'
export { layers } from './layers'
export { type OutsideClickOptions, useOutsideClick } from './outsideClick'
export { follow, recordChanged } from './recordSignals'
export { isCutText } from './cutTexts'
export { afterPress } from './afterPress'
export { clickedLink, openClickedLink, openWebAddress } from './openClickedLink'
export { comeForward } from './ignoreTyping'
export { askByDialog } from './askByDialog'
export { expectNewEnter } from './lateKeys'
export { preventRepeat } from './preventRepeat'
export { steady } from './steady'
export { oneAtATime } from './oneAtATime'
export { useBusEvents } from './useBusEvents'
export { isInField } from './isInField'
export { useFilled } from './writing'
export { isAtButton, isTyping, rememberPlace } from './userPlace'
export { walkWithArrows } from './walkWithArrows'
export { escapeTopmost, followEscape, isEscapeTaken, useEscape } from './escape'
export { isPageCovered, type OverlayOptions, useOverlay } from './overlays'
export { leadAway, mayLose } from './leadAway'

export { type AvatarCache, connectAvatars } from './components/avatar/avatarCache'
export { getAvatarColors, getAvatarRadius, getAvatarTextSize } from './components/avatar/avatarRules'
export { hasPendant, refreshPendants, refreshPendantsIfStale } from './components/avatar/pendants'

export { showToastsAbove, Toast, type ToastOptions } from './components/toast/toast'
export { confirm, type ConfirmOptions, isAgreed } from './components/confirm/confirm'
export { cleanCacheConfirm, type ErrorBoxOptions } from './components/cleanCacheConfirm/cleanCacheConfirm'
export { type ContextMenuOptions, showContextMenu } from './components/contextMenu/contextMenu'
export { type MenuItem, secondaryMenus } from './components/contextMenu/menuItem'
export { inPage, inWindow, pageRect, pageSize } from './pageLengths'
export { loadingControl, waitInSight } from './components/loadingControl/loadingControl'

export { default as FsAvatar } from './components/avatar/FsAvatar.vue'
export { default as FsAvatarRoster } from './components/avatar/FsAvatarRoster.vue'
export { default as FsAvatarpcRoster } from './components/avatar/FsAvatarpcRoster.vue'
export { default as FsAvatarGroup } from './components/avatar/FsAvatarGroup.vue'
export { default as FsAvatarTeam } from './components/avatar/FsAvatarTeam.vue'
export { default as FsAvatarMember } from './components/avatar/FsAvatarMember.vue'
export { default as FsAvatarPubaccount } from './components/avatar/FsAvatarPubaccount.vue'
export { default as FsAvatarNotify } from './components/avatar/FsAvatarNotify.vue'
export { default as FsAvatarFold } from './components/avatar/FsAvatarFold.vue'
export { default as FsAvatarTodo } from './components/avatar/FsAvatarTodo.vue'
export { default as FsAvatarAssistant } from './components/avatar/FsAvatarAssistant.vue'
export { default as FsAvatarVirtualAssistant } from './components/avatar/FsAvatarVirtualAssistant.vue'
export { default as FsAvatarDevice } from './components/avatar/FsAvatarDevice.vue'

export { default as AppIcon } from './components/app-icon/AppIcon.vue'
export { isPictureAddress } from './components/app-icon/isPictureAddress'

export { default as FsDialog } from './components/dialog/FsDialog.vue'
export { default as FsCustomDialog } from './components/dialog/FsCustomDialog.vue'
export { default as FsLoading } from './components/loading/FsLoading.vue'
export { default as FsBlockLoading } from './components/loading/FsBlockLoading.vue'
export { default as FsInput } from './components/input/FsInput.vue'
export { default as FsRadio } from './components/radio/FsRadio.vue'
export { default as FsSwitch } from './components/switch/FsSwitch.vue'
export { default as Tabs } from './components/tabs/Tabs.vue'
export { default as FunctionIntroduction } from './components/functionIntroduction/FunctionIntroduction.vue'
export { LateTooltip } from './components/hint/lateTooltip'
export { default as FsProgress } from './components/progress/FsProgress.vue'
export { default as NoData } from './components/no-data/NoData.vue'
export { default as VersionTip } from './components/version-tip/VersionTip.vue'
export { default as VirtualList } from './components/virtualList/VirtualList.vue'
export { default as FsControl } from './components/borderless-window/FsControl.vue'
export { default as FsFrame } from './components/frame/FsFrame.vue'

export { default as FsDigestLabel } from './components/labels/FsDigestLabel.vue'
export { default as FsRobotLabel } from './components/labels/FsRobotLabel.vue'
export { default as FsAgentLabel } from './components/labels/FsAgentLabel.vue'
export { default as FsAiLabel } from './components/labels/FsAiLabel.vue'
export { default as FsSuperLabel } from './components/labels/FsSuperLabel.vue'
export { default as QorGroupName } from './components/labels/QorGroupName.vue'
export { default as KeywordText } from './components/labels/KeywordText.vue'
export { default as FsGuide } from './components/guide/FsGuide.vue'
