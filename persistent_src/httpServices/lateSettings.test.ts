import { expect, it, vi } from 'vitest'
import { appConfig } from '#common/appConfig'
import { deploymentSettings } from '#common/deployment'
import type { askShell } from '#common/shell'
import { seekSettings } from './lateSettings'

it('takes over where the service is now, and leaves all as it is where nothing has changed', async () => {
  const server = 'https://im.example.com'
  const settings = { ...structuredClone(deploymentSettings), wsport: 8443 }
  const ask = vi.fn(async () => ({ settings, server })) as unknown as typeof askShell
  expect(await seekSettings(ask)).toBe(true)
  expect([appConfig.dovHost, appConfig.initSDK.wsport]).toEqual([server, 8443])
  // learnt from the service since
  appConfig.dovHost = 'https://other.example.com'
  expect(await seekSettings(ask)).toBe(false)
  expect(appConfig.dovHost).toBe('https://other.example.com')
})
