/*
 * Opens what a node leads to, by a workbench service, a browser window or, in the assistant, the
 * page's onClick. open sends a node with a link to openLink and any other to openTarget. openLink
 * goes by the link's mode; a third-party address has to be asked for first, so its answer can come
 * too late and is checked with isWanted. openPage tries openService and falls back to openWindow
 * when that reports no success.
 */
import type { Fields } from '#common/json'
import { newestRequest } from '#common/newestRequest'
import { openAddress } from '#common/openAddress'
import { Toast } from '#web/base/components/toast/toast'
import { initParam } from '../container/initParam'
import { logger } from '../log'
import { pageText } from '../pageText'
import { atService } from '../serviceAddress'
import { billFilter, openFiltered } from './billFilter'
import type { GraphDefinition } from './definitions'
import type { GraphInputs } from './inputs'
import { type NodeLink, actionOf, linkOf, targetOf } from './openNode'
import {
  type Access,
  type GraphNode,
  GraphRefusal,
  askAddress,
  columnOf,
  isInAssistant,
  readKeyword,
} from './service'
import { type Workbench, openService } from './workbench'

/** The workbench shows pages without a service of their own in this one. */
const pageService = 'kg_search'

interface Place {
  inputs: GraphInputs
  access: () => Access
  appId: () => string
  definition: () => GraphDefinition | undefined
  workbench: () => Workbench
}

/** Opens what nodes lead to: in the workbench around the page, or else in a window. */
export function useNodePages({ inputs, access, appId, definition, workbench }: Place) {
  /** The assistant has its own ways to open a page. */
  function openWindow(address: string) {
    if (isInAssistant()) {
      const url = address.startsWith('/') ? atService(address, initParam.juvHost) : address
      return inputs.onClick?.({ appParams: { action: 'robot_open_web_app', data: { url } } })
    }
    // A path gets the origin of this page in front; other addresses open only if openAddress
    // returns one.
    const allowed = address.startsWith('/') ? location.origin + address : openAddress(address)
    if (allowed) window.open(allowed, '_blank', 'noopener,noreferrer')
  }

  // Without a code each call makes one from the clock; callers that pass node.id use the same code
  // for the same node.
  async function openPage(
    url: string,
    title: string,
    code = `kgopenurl_${Date.now()}`,
    service = pageService,
  ) {
    const options = { code, title, url, ...(service === pageService && { serviceType: 'default' }) }
    if (!(await openService(service, options))) openWindow(url)
  }

  /** The assistant has its own way to open an application, too. */
  async function openApplication(serviceCode: string) {
    if (isInAssistant()) inputs.onClick?.({ appParams: actionOf({ serviceCode }) })
    else await openService(serviceCode)
  }

  async function openBills(node: GraphNode, serviceCode: string) {
    const bill = columnOf(node, 'bill_no')
    // The hit with the node's bill_no supplies the filter. With no bill, no such hit or a false
    // from openFiltered, the application opens unfiltered.
    const hit = bill && readKeyword(inputs.keyword ?? '').hits.find(({ bill_no }) => bill_no === bill)
    if (!hit || !openFiltered(serviceCode, billFilter(hit))) await openApplication(serviceCode)
  }

  /** Only the service knows where such an address leads in truth. */
  async function openThirdParty(
    node: GraphNode,
    { address, name }: NodeLink,
    isWanted: () => boolean,
    more?: Fields,
  ) {
    const { id: nodeId, tableId, property } = node
    const query = readKeyword(inputs.keyword ?? '').query
    try {
      // more is spread last, so its fields replace those of the same name.
      const param = { address, appId: appId(), nodeId, query, tableId, property, ...more }
      const { address: url, isForWorkbench, serviceCode } = await askAddress(access(), param)
      if (!isWanted()) return
      // The order matters: a service code without a url opens the application, and only after that
      // does a missing url count as an error. That error goes to the catch below, so the user gets
      // the general text.
      if (isForWorkbench && serviceCode && !url) await openApplication(serviceCode)
      else if (!url) throw new Error('no address')
      else if (isForWorkbench && serviceCode) await openPage(url, name, undefined, serviceCode)
      else openWindow(url)
    } catch (error) {
      logger.warn('图谱节点打开失败', { error })
      if (!isWanted()) return
      // A refusal is told in the service's own words; if it has none, or the error is another, the
      // general text is shown.
      const reason = error instanceof GraphRefusal && error.message
      Toast({ message: reason || pageText('页面打开失败，请重试'), position: 'middle' })
    }
  }

  const latest = newestRequest()
  async function openLink(node: GraphNode, link: NodeLink, more?: Fields) {
    // Begun for every mode, so any later link makes a waiting third-party answer unwanted.
    const isWanted = latest.begin()
    if (link.mode === 'serviceCode') await openBills(node, link.address)
    else if (link.mode === 'link') openWindow(link.address)
    else await openThirdParty(node, link, isWanted, more)
  }

  /** The assistant has opened people and menus with the first click. */
  async function openTarget(node: GraphNode) {
    const target = targetOf(node)
    if (!target || isInAssistant()) return
    // An approval page goes before the target's own url or service code, but after a person.
    const approval = columnOf(node, 'tem_web_type') === 'form_approval' && columnOf(node, 'web_url')
    if ('userId' in target) {
      const page = 'sorrel-ec-contacts/zul-wh/contacts/index.html#/userInfo?userId='
      // page has no leading slash, so coreDataCenter must end in one.
      const url = `${workbench().coreDataCenter || '/'}${page}${encodeURIComponent(target.userId)}`
      // without a workbench the page around the graph shows people in its own way
      await openService(pageService, {
        code: `kgopenurl_${Date.now()}`,
        title: node.name,
        url,
        serviceType: 'default',
      })
    } else if (approval) await openPage(approval, node.name, node.id)
    else if ('url' in target) openWindow(target.url)
    else if (columnOf(node, 'menu_type') === '3') await openPage(target.serviceCode, node.name, node.id)
    else await openBills(node, target.serviceCode)
  }

  return {
    openPage,
    openLink,
    async open(node: GraphNode) {
      const link = linkOf(node, definition())
      await (link ? openLink(node, link) : openTarget(node))
    },
  }
}
