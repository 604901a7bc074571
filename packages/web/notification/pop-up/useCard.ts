import { type Ref, nextTick, onUnmounted, ref } from 'vue'
import type { NotificationCard } from '#constant/channels/desktop'
import { bridge, hearShell } from '#common/shell'
import logo from '#web/base/pictures/logo.svg'

/** Padding, title and line around the message. */
const besidesMessage = 46
/** A picture that takes longer is not waited for: the next notice would wait, too. */
const picturePatience = 500

/** Ends when the picture has come; false when it will not, or not soon. */
function loads(address: string): Promise<boolean> {
  return new Promise(done => {
    const picture = new Image()
    picture.addEventListener('load', () => done(true))
    picture.addEventListener('error', () => done(false))
    picture.src = address
    setTimeout(() => done(false), picturePatience)
  })
}

const nextPicture = () => new Promise(done => requestAnimationFrame(done))

/** The notice that the shell wants shown. Once it is drawn, the shell hears how high it is, and brings the window up. */
export function useCard(message: Readonly<Ref<HTMLElement | null>>, onNew: () => void) {
  const card = ref<NotificationCard>()
  const picture = ref(logo)
  /** The picture of the notice on its way. The next message of a busy chat waits for the same one, and not anew. */
  let awaited: { address: string; isThere: Promise<boolean> } | undefined

  async function render(next: NotificationCard) {
    const { icon } = next
    if (icon && awaited?.address !== icon) awaited = { address: icon, isThere: loads(icon) }
    const found = icon && (await awaited!.isThere) ? icon : logo
    // A later one may have taken its place.
    if (latest !== next) return
    if (card.value?.id !== next.id) onNew()
    card.value = next
    picture.value = found
    await nextTick()
    // A hidden window may draw nothing at all.
    await Promise.race([nextPicture(), new Promise(done => setTimeout(done, 50))])
    if (latest !== next) return
    const height = Math.ceil((message.value?.offsetHeight ?? 0) + besidesMessage)
    bridge()?.send('notification.custom.ready', { id: next.id, height })
  }

  let latest: NotificationCard | undefined
  const end = hearShell({
    'notification.custom.render': next => {
      latest = next
      void render(next)
    },
    'notification.custom.hide': () => {
      latest = undefined
      awaited = undefined
      card.value = undefined
    },
  })
  onUnmounted(end)
  return { card, picture }
}
