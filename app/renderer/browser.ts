/*
 * Starts the browser's page program; the hash in the address picks which of `browserRoutes` is
 * shown.
 */
import '#web/browser/tabs/movedTabs'
import { createRouter, createWebHashHistory, RouterView } from 'vue-router'
import { browserRoutes } from './browserRoutes'
import { startSatellite } from './satellite'

const router = createRouter({ history: createWebHashHistory(), routes: browserRoutes })
void startSatellite(RouterView, { plugins: [router] })
