import { PASTE_BEGINS } from '#constant/pageRuntime'
import { computed, onActivated, onBeforeUnmount, onMounted, ref, watch } from 'vue'
import { $eventbus } from '#common/eventbus'
import { lang } from '#common/language'
import { IMGroup } from '#im/cache/groups/group'
import { Toast, follow, useBusEvents, useOutsideClick, useUserStore } from '#web/base'
import { imagesOf, isEmpty, putBefore, textIn } from '#web/message/writing/content'
import type { ComposerHandle, ComposerProps, OpenConversation } from '#web/message/writing/records'
import { addToDraft, holdText } from './drafts'
import { type ComposerEditor, createComposerEditor, isBusyElsewhere } from './editor/composerEditor'
import { useEditorMenu } from './editor/useEditorMenu'
import { useIntake } from './intake/useIntake'
import { composerKeys } from './keyboard'
import type { Outgoing } from './sending/deliver'
import { meantBy } from './mentions/candidates'
import { useMentions } from './mentions/useMentions'
import { useRobotCards } from './sending/useRobotCards'
import { useSending } from './sending/useSending'
import type { CommandHost } from './shortcuts/runCommand'
import { useShortcuts } from './shortcuts/useShortcuts'
import { keywordBefore, looksLikeRelay } from './tokens'
import { useConversationLimits } from './useConversationLimits'
import { useDraft } from './useDraft'
import { useReEdit } from './useReEdit'
import { useReply } from './useReply'

/** Longer texts are no names of stickers. */
const longestEmojiName = 10
/** Nor of people. */
const longestName = 50
/** The picker stays while a click on it takes the focus away. */
const pickerStays = 300

interface Pickers {
  /** The list of members beside an "@". */
  members: () => {
    toggle: () => void
    hasChecked: () => boolean
    tickMarked: () => boolean
    offers: (keyword: string) => boolean
  } | null
  /** The list of commands behind a slash. */
  shortcuts: () => { press: (event: KeyboardEvent, isEditorEmpty: boolean) => boolean } | null
}

/** What the user writes in the open conversation, from its first letter to its sending. */
export function useComposer(
  props: ComposerProps,
  place: () => HTMLElement,
  pickers: Pickers,
  host: CommandHost,
) {
  let composerEditor: ComposerEditor
  const editor = () => composerEditor

  const conversation = (): OpenConversation => {
    const { id, type, entity, entityType } = props
    return { id, type, entity, entityType }
  }
  const group = computed(() => (props.entity instanceof IMGroup ? props.entity : undefined))
  const replyRobots = () => props.replyRobotList ?? []

  const isBanned = computed(() => follow(group.value)?.isBanned ?? false)
  const isEditorDisabled = computed(
    () => isBanned.value || !props.canSendMsg || Boolean(props.clawUnavailableNotice),
  )
  const isOpen = () => !isEditorDisabled.value && Boolean(props.id && props.visible)

  const contentIsValid = ref(false)
  const emojiKeyword = ref('')
  /** What is typed behind an "@"; nothing while there is none. */
  const atKeyword = ref<string>()
  const multiSelect = ref(false)
  const showRelayHint = ref(false)
  function hidePicker() {
    atKeyword.value = undefined
    showRelayHint.value = false
  }
  watch(atKeyword, keyword => keyword === undefined && (multiSelect.value = false))
  /** Escape has closed the list: a blank does not bring it back. */
  let isRefused = false
  useOutsideClick(['composer'], hidePicker)

  const mentions = useMentions(editor, conversation, replyRobots)
  const reply = useReply({ editor, replyRobots, mentions })
  const intake = useIntake({ editor, conversation, isOpen, mentions })
  useReEdit({ editor, conversation, isOpen, mentions, reply, insertImage: intake.insertImage })
  useRobotCards(conversation, replyRobots)
  useConversationLimits(conversation)
  const shortcuts = useShortcuts(conversation, () => props.aiRobotList ?? [], host)
  const editorMenu = useEditorMenu(editor, intake.copyImage)
  const draft = useDraft({ editor, mentions, reply })
  const sending = useSending(
    () => props.id,
    ({ conversation: place, content, atUser, reply: answered }) => {
      const release = holdText(place, { editorDelta: content, atUser, reply: answered })
      return () => {
        release()
        draft.keep()
      }
    },
  )

  /** Asked with each letter of a sentence behind an "@". Picked names are complete. */
  function isName(typed: string) {
    if (isRefused || typed.length > longestName) return false
    if (mentions.names().some(name => typed.startsWith(`${name} `))) return false
    return pickers.members()?.offers(typed) ?? group.value!.getAll().some(meantBy(typed))
  }
  function followCursor() {
    const text = group.value && isOpen() ? editor().textBefore() : ''
    atKeyword.value = keywordBefore(text, isName)
    if (atKeyword.value !== undefined) isRefused = false
    showRelayHint.value = atKeyword.value === undefined && looksLikeRelay(text)
  }
  /** While a change is told, the cursor may still stand before what was typed. */
  let following: ReturnType<typeof setTimeout> | undefined
  function followChange() {
    clearTimeout(following)
    following = setTimeout(catchUp)
  }
  /** On a busy machine the next key comes sooner. */
  function catchUp() {
    if (following === undefined) return
    clearTimeout(following)
    following = undefined
    followCursor()
  }

  function onChange() {
    const content = editor().content()
    const text = textIn(content)
    contentIsValid.value = !isEmpty(content)
    if (text.length <= longestEmojiName) emojiKeyword.value = text
    shortcuts.match(isOpen() && !imagesOf(content).length ? text : '')
    draft.follow()
    followChange()
  }

  const written = (): Outgoing => ({
    conversation: conversation(),
    content: editor().content(),
    text: editor().text(),
    atUser: mentions.all(),
    replyRobots: replyRobots(),
    reply: reply.get(),
  })

  /** A given text leaves alone: what stands in the editor stays there. */
  const givenText = (text: string): Outgoing => ({
    conversation: conversation(),
    content: [{ insert: text }],
    text,
    atUser: {},
  })

  /** It stands before what was written since. */
  async function giveBack({ conversation: place, content, atUser, reply: answered }: Outgoing) {
    await editor().wordSpelt()
    if (place.id !== props.id) return addToDraft(place, content, { atUser, reply: answered })
    reply.resume(answered)
    editor().setContent(putBefore(editor().content(), content))
  }

  /** A picture that was pasted a moment ago belongs to the text. */
  function take() {
    const content = editor().content()
    const taken = { content, late: intake.takeArriving(props.id, content), giveBack }
    editor().clear()
    // however long this one takes, the next text answers nothing
    $eventbus.$emit('cancelReplyMessageContent', props.id)
    return taken
  }

  /** What cannot be drawn ends the drawing of all around it. The header has its mark once all of it is drawn. */
  function isOfHeader() {
    const header = place().closest('.chat-pane')?.querySelector<HTMLElement>('.chat-header')
    return !header || header.dataset.chat === props.id
  }

  const sendTextMessage: ComposerHandle['sendTextMessage'] = async text => {
    if (isEditorDisabled.value || !props.id) return
    if (!isOfHeader()) return void Toast(lang('未发送'))
    const outgoing = text ? givenText(text) : written()
    if (isEmpty(outgoing.content) && (text || !intake.isArriving(props.id))) return
    await sending.send({ outgoing, take: text ? undefined : take })
  }

  /** The user may be writing in another field, or deciding something, when the composer opens again. */
  const focusUnlessBusy = () => isBusyElsewhere() || editor().focus()

  let hiding: ReturnType<typeof setTimeout> | undefined
  function onBlur() {
    clearTimeout(hiding)
    hiding = setTimeout(() => editor().isFocused() || multiSelect.value || hidePicker(), pickerStays)
  }

  const settings = useUserStore()
  const isEnterToSend = () => settings.userSetting.sendMsgShortcuts ?? true
  const onKeyDown = composerKeys({
    editor,
    names: mentions.names,
    isPickerShown: () => atKeyword.value !== undefined,
    closePicker() {
      isRefused = true
      hidePicker()
    },
    toggleMultiSelect: () => pickers.members()?.toggle(),
    tickMarked: () => pickers.members()?.tickMarked() ?? false,
    isEnterToSend,
    send: () => void sendTextMessage(),
  })

  onMounted(() => {
    composerEditor = createComposerEditor(place(), lang('输入消息'))
    composerEditor.onChange(onChange)
    composerEditor.onCursor(followCursor)
    const { root } = composerEditor
    root.addEventListener(
      'keydown',
      event => {
        catchUp()
        if (!pickers.shortcuts()?.press(event, isEmpty(editor().content()))) onKeyDown(event)
      },
      { capture: true },
    )
    root.addEventListener('click', editorMenu.onClick)
    root.addEventListener('contextmenu', event => void editorMenu.onContextMenu(event))
    root.addEventListener(PASTE_BEGINS, intake.onPasteBegins)
    root.addEventListener('paste', intake.onPaste, { capture: true })
    root.addEventListener('copy', intake.onCopy, { capture: true })
    root.addEventListener('cut', intake.onCopy, { capture: true })
    root.addEventListener('blur', onBlur)
    watch(isEditorDisabled, isDisabled => editor().enable(!isDisabled), { immediate: true })
    watch(
      () => props.id,
      () => draft.open(conversation(), !isEditorDisabled.value),
      { immediate: true },
    )
    watch(isEditorDisabled, isDisabled => {
      if (!isDisabled) return focusUnlessBusy()
      hidePicker()
      shortcuts.close()
    })
  })
  onActivated(() => isEditorDisabled.value || editor().focus())
  onBeforeUnmount(() => {
    clearTimeout(hiding)
    clearTimeout(following)
    draft.leave()
  })

  useBusEvents({
    /** The sticker was offered for a text that may have grown since. */
    chooseSearchEmoji() {
      const content = editor().content()
      if (!imagesOf(content).length && textIn(content) === emojiKeyword.value) editor().clear()
    },
    addContent: text => editor().insert([{ insert: text }]),
    sendMessageByAdd(text) {
      // the button is used up, and would swallow what is typed next
      editor().focus()
      void sendTextMessage(text)
    },
  })

  return {
    editor,
    group,
    isBanned,
    isEditorDisabled,
    waiting: computed(() => sending.waitingIn(props.id)),
    contentIsValid,
    emojiKeyword,
    atKeyword,
    multiSelect,
    showRelayHint,
    shortcuts,
    toggleMultiSelect(isOn: boolean) {
      multiSelect.value = isOn
      if (!isOn) hidePicker()
      editor().focus()
    },
    /** Who is ticked is mentioned before the text leaves. */
    mentionChecked: () => void (pickers.members()?.hasChecked() && pickers.members()?.toggle()),
    isEnterToSend,
    sendTextMessage,
    insertPicked: (ids: string[]) => mentions.insertPicked(ids, atKeyword.value ?? ''),
    ...intake,
  }
}
