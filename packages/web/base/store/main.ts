import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import type { ActiveMenuState, MenuRegistry } from '#common/navMenu'
import type { PendantInfo } from '#common/vuexBridge'

/** What was written in a conversation and not sent. */
export interface Draft {
  content?: string
  dateline?: number
  [field: string]: unknown
}

/** How the synchronisation of folders goes. */
export interface SyncData {
  errorCount: number
  state: string
}

const noEntry = (): ActiveMenuState => ({ section: '', key: '', serviceCode: '' })
const noMenus = (): MenuRegistry => ({ navOutList: [], navHiddenList: [], recentList: [], settingList: [] })

/** The main window's frame and its conversations. */
export const useMainStore = defineStore('main', () => {
  const activeMenuState = ref(noEntry())
  const menuRegistry = ref(noMenus())
  /** Who wears which ornament on the avatar. */
  const pendantInfo = shallowRef<PendantInfo>({})
  /** Conversation id → draft. It holds messages and files, which must stay what they are. */
  const drafts = shallowRef<Record<string, Draft>>({})
  const shortcutCommand = ref('')
  const transferCount = ref(0)
  const syncData = ref<SyncData>({ errorCount: 0, state: 'init' })

  return {
    activeMenuState,
    menuRegistry,
    pendantInfo,
    drafts,
    shortcutCommand,
    transferCount,
    syncData,
    getDrafts: computed(() => drafts.value),
    update_activeMenuState: (state: Partial<ActiveMenuState>) =>
      void (activeMenuState.value = { ...noEntry(), ...state }),
    update_menuRegistry: (menus: Partial<MenuRegistry>) =>
      void (menuRegistry.value = { ...noMenus(), ...menus }),
    update_pendant_info: (pendants: PendantInfo) => void (pendantInfo.value = pendants),
    update_drafts: (all: Record<string, Draft>) => void (drafts.value = all),
    update_shortcut_command: (command: string) => void (shortcutCommand.value = command),
    update_transfer_count: (count: number) => void (transferCount.value = count),
    update_sync_data: (data: SyncData) => void (syncData.value = data),
  }
})
