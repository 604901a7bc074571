import { type DeploymentSettings, defaultSettings } from '#constant/deploymentSettings'

/** The shell hands the settings over with the page's start data; without a shell they are empty. */
export const deploymentSettings: DeploymentSettings = globalThis.deploymentSettings ?? defaultSettings()
