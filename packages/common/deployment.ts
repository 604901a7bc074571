import { type DeploymentSettings, defaultSettings } from '#constant/settings'

/** The shell hands the deployment's settings over with the page's start data. */
const handedOver = (globalThis as { deploymentSettings?: DeploymentSettings }).deploymentSettings

export const deploymentSettings: DeploymentSettings = handedOver ?? defaultSettings()
