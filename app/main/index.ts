import { defaultSettings } from '#constant/settings'

export const settings = defaultSettings()
