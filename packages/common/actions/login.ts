import { action } from './action'

/** A sensitive action that the user has to confirm on the phone before the service carries it out. */
export interface SafeGuardConfig {
  businessScene: 'CREATE' | 'ADD_MEMBER' | 'GROUP_MUTE' | 'UNKNOWN_RISK_SESSION'
  /** Runs once, after the confirmation. The action sends the key with its own request. */
  callback: (proof: { securityKey: string }) => void | Promise<void>
  /** The dialog closed by itself: by its close button, or after `callback`. */
  closed?: () => void
}

export const loginActions = {
  openSafeGuardDialog: action<SafeGuardConfig, { close: () => void }>(),
}
