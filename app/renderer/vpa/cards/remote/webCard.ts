/*
 * Loads a component from an address that the answer names and wraps it in a bubble. whole()
 * completes the addresses, loadCode and loadCSS fetch them, and componentIn finds the component in
 * what was loaded. Errors on the way become a MissingCard with the reason and a retry; a script
 * that loads but holds no component gives an error tip.
 */
import { type Component, defineComponent, h } from 'vue'
import { type Fields, fieldsOf, isRecord, textOf } from '#common/json'
import { initParam } from '../../container/initParam'
import { request } from '../../facade/requests'
import { pageText } from '../../pageText'
import { atService } from '../../serviceAddress'
import { type ChosenCard, errorTip } from '../chooseCard'
import AvatarTextWrapper from '../parts/AvatarTextWrapper.vue'
import { loadCSS, loadCode } from './loadCode'
import MissingCard from './MissingCard.vue'
import { sealed } from './sealed'

/** How much room a card of the service has. */
export const containerWidth = () => Math.ceil((91.466 * innerWidth) / 100 - 43)

async function askBase(domainKey: string) {
  const url = `/rzk-node/rzk/resource/loadExtend?domainKey=${encodeURIComponent(domainKey)}`
  return textOf(fieldsOf(fieldsOf(fieldsOf(await request({ url }, true)).data).baseUrls)[domainKey])
}

/**
 * Holds promises, so script and style below the same key cost one request. A failed one is removed
 * again, which lets a retry ask anew.
 */
const bases = new Map<string, Promise<string>>()
function baseOf(domainKey: string): Promise<string> {
  const base = bases.get(domainKey) ?? askBase(domainKey)
  bases.set(domainKey, base)
  base.catch(() => bases.delete(domainKey))
  return base
}

/** "$rzk{key}/x.js" lies where the service says; others below one of its hosts. */
async function whole(address: string): Promise<string> {
  // Without a match key and rest are undefined, and the address is completed with a host below.
  const [, key, rest] = /^\$rzk\{([^}]+)\}(.*)$/.exec(address) ?? []
  if (key) return (await baseOf(key)) + (rest ?? '')
  // An empty address stays empty, which webCard takes to mean that there is no style.
  return address && atService(address, address.includes('ombra-aip-vpa') ? initParam.host : initParam.juvHost)
}

/** Scripts that register themselves as globals name their place in `sectionName`. */
function componentIn(module: Record<string, unknown>, sectionName: string): Component | undefined {
  // Follows the dotted name step by step from the global object: "a.b" reads globalThis.a and then
  // its b.
  const found = sectionName
    .split('.')
    .reduce<unknown>((place, name) => fieldsOf(place)[name], globalThis as unknown as Fields)
  const component = (sectionName && found) || module.default
  // Some modules carry their component one level deeper, in a default of its own, which is
  // unwrapped here.
  return ((isRecord(component) && component.default) || component) as Component | undefined
}

/** In the room of a bubble. */
export function inBubble(component: Component, props: object): ChosenCard {
  // Sealed outside render, so the card keeps one identity and its state when the bubble is drawn
  // again.
  const card = sealed(component)
  const render = () => h(AvatarTextWrapper, { plain: true, 'data-type': 'web-ui' }, () => h(card, props))
  return { component: defineComponent({ name: 'WebCard', render }), props: {} }
}

/** A card that an answer names by its address. */
export async function webCard(id: string, resource: Fields, answer: Fields): Promise<ChosenCard> {
  const { jsFullUrl, jsUrl, cssFullUrl, cssUrl, sectionName, resourceCode, resourceName } = resource
  try {
    // The full address goes before the short one, for script and style alike.
    const script = await whole(textOf(jsFullUrl) || textOf(jsUrl))
    const style = await whole(textOf(cssFullUrl) || textOf(cssUrl))
    if (style) loadCSS(style)
    const component = componentIn(await loadCode(script), textOf(sectionName))
    if (!component) {
      return errorTip(
        `Components may not be correctly exported by default. modelID [${textOf(resourceCode)}] component name [${textOf(resourceName)}]`,
      )
    }
    // showData lies either on the answer or deeper in its data; the outer one wins.
    const shown = fieldsOf(answer.showData ?? fieldsOf(fieldsOf(answer.data).content).showData)
    // The answer's text is a default here: a text inside showData replaces it.
    const showData = { text: textOf(answer.text) || textOf(answer.planTxt), ...shown }
    return inBubble(component, { showData, containerWidth: containerWidth() })
  } catch (error) {
    const reason = pageText('WEB组件加载异常：<%=reason%>', {
      reason: error instanceof Error ? error.message : textOf(error),
    })
    // The retry starts from the same arguments, so the addresses are worked out again as well.
    const load = () => webCard(id, resource, answer)
    return { component: MissingCard, props: { entry: id, text: textOf(answer.text), reason, load } }
  }
}
