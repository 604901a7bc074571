import type { PageGlobals } from '#preload/bridge'

declare global {
  var korvane: PageGlobals['korvane']
  var renderer: PageGlobals['renderer']
  var logger: PageGlobals['logger']
  var socketLogger: PageGlobals['socketLogger']
  var growl: PageGlobals['growl']
  var processEnv: PageGlobals['processEnv']
  var deploymentSettings: PageGlobals['deploymentSettings']
}
