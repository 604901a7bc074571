import type { MobileContainer, MobilePlatform } from './developer/container'
import { openHelper } from './developer/helper'

const { api, wob } = globalThis as unknown as { api: MobileContainer; wob: MobilePlatform }
document.addEventListener('apiready', () => openHelper(api, wob), { once: true })
