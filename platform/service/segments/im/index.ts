/*
 * Joins the route tables of the neighbouring files into two IM segments, each under a path prefix
 * made from the deployment settings. This happens once, when the module is loaded.
 */
import { defaultSettings } from '#constant/deploymentSettings'
import { digestRoutes } from './digests'
import { fileRoutes } from './files'
import { groupRoutes } from './groups'
import { imSegment } from './guard'
import { historyRoutes } from './history'
import { messageRoutes } from './messages'
import { peopleRoutes } from './people'
import { relayRoutes } from './relays'
import { sharedFileRoutes } from './sharedFiles'

const { imEtpKey, stages } = defaultSettings()
/**
 * Ends both prefixes, so requests about conversations and requests about their files carry the
 * same pair of keys.
 */
const tenancy = `${imEtpKey}/${stages.production.imAppKey}`

/** Conversations, messages, groups and cards. */
export const imUsers = imSegment(
  `/sysadmin/rest/user/${tenancy}`,
  digestRoutes,
  historyRoutes,
  messageRoutes,
  groupRoutes,
  peopleRoutes,
  sharedFileRoutes,
  relayRoutes,
)

/** Files that members send each other. */
export const imResources = imSegment(`/sysadmin/rest/resource/${tenancy}`, fileRoutes)
