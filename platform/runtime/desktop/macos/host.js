// Run by the system's own interpreter, which lends Cocoa to scripts. One line of JSON for each request and answer.
/* global ObjC, $ */
// There a method without arguments runs when it is named.
/* oxlint-disable no-unused-expressions */
ObjC.import('Cocoa')

const application = $.NSApplication.sharedApplication
/**
 * With this policy the process can show status items but has no icon in the dock and no menu bar.
 */
const onlyIcons = 1
application.setActivationPolicy(onlyIcons)

const output = $.NSFileHandle.fileHandleWithStandardOutput
const utf8 = 4
/**
 * JSON escapes line breaks within texts, so a message stays on one line and the reader can split
 * at the line ends.
 */
const write = message => output.writeData($(`${JSON.stringify(message)}\n`).dataUsingEncoding(utf8))
/**
 * Events carry no id; by that the reader can tell them from answers.
 */
const tell = (event, data) => write({ event, data })

/**
 * A missing Cocoa object comes as a wrapper around nil, which counts as true in JavaScript, so a
 * plain test would miss it.
 */
const isNothing = value => value === undefined || value.isNil?.()
const bytesOf = text => $.NSData.alloc.initWithBase64EncodedStringOptions($(text), 0)
const textOf = data => (isNothing(data) ? null : ObjC.unwrap(data.base64EncodedStringWithOptions(0)))
const areaOf = ({ origin, size }) => ({ x: origin.x, y: origin.y, width: size.width, height: size.height })

/**
 * Status items by the client's id, each with its latest menu. The status bar does not retain its
 * items, so they have to be held here.
 */
const trays = new Map()

function menuOf(tray, items) {
  const menu = $.NSMenu.alloc.init
  // Otherwise Cocoa decides by itself which items are enabled and overrules the value set below.
  menu.autoenablesItems = false
  for (const { id, label = '', type, checked, enabled = true, submenu } of items) {
    if (type === 'separator') {
      menu.addItem($.NSMenuItem.separatorItem)
      continue
    }
    const item = $.NSMenuItem.alloc.initWithTitleActionKeyEquivalent($(label), 'menuChosen:', $(''))
    item.target = host
    // Items of submenus get the same tag, so menuChosen knows the tray at any depth.
    item.tag = tray
    item.enabled = enabled
    item.state = checked ? 1 : 0
    if (id !== undefined) item.representedObject = $(id)
    if (submenu) item.submenu = menuOf(tray, submenu)
    menu.addItem(item)
  }
  return menu
}

/**
 * Creates the tray at the first call for an id and afterwards changes only what is given: { id: 3,
 * tooltip: 'x' } leaves icon, title and menu as they are.
 */
function setTray({ id, icon, tooltip, title, menu }) {
  const known = trays.get(id)
  const tray = known ?? { item: $.NSStatusBar.systemStatusBar.statusItemWithLength(-1) }
  trays.set(id, tray)
  const { button } = tray.item
  if (!known) {
    button.tag = id
    button.target = host
    button.action = 'trayClicked:'
    // A mask has the bit of the event's type: 2 is the left button going up, 4 the right one.
    // Without the second bit trayClicked would not hear of right clicks.
    const [leftUp, rightUp] = [1 << 2, 1 << 4]
    button.sendActionOn(leftUp | rightUp)
  }
  if (icon !== undefined) {
    const picture = $.NSImage.alloc.initWithData(bytesOf(icon))
    picture.size = $.NSMakeSize(18, 18)
    button.image = picture
  }
  if (tooltip !== undefined) button.toolTip = $(tooltip)
  if (title !== undefined) button.title = $(title)
  // Kept beside the item and not assigned to it: a status item with a menu of its own opens it at
  // a left click and does not send its action.
  if (menu !== undefined) tray.menu = menuOf(id, menu)
}

const forms = { text: 'public.utf8-plain-text', html: 'public.html' }

function readClipboard(form) {
  const board = $.NSPasteboard.generalPasteboard
  if (form in forms) return ObjC.unwrap(board.stringForType($(forms[form]))) ?? null
  if (form === 'image') {
    const png = board.dataForType($('public.png'))
    if (!isNothing(png)) return textOf(png)
    // Some programs offer pictures only as TIFF; these are converted, so the client gets PNG in
    // both cases.
    const tiff = board.dataForType($('public.tiff'))
    if (isNothing(tiff)) return null
    const asPng = 4
    return textOf($.NSBitmapImageRep.imageRepWithData(tiff).representationUsingTypeProperties(asPng, $({})))
  }
  const files = []
  const items = board.pasteboardItems
  for (let at = 0; at < items.count; at++) {
    const address = items.objectAtIndex(at).stringForType($('public.file-url'))
    if (!isNothing(address)) files.push(ObjC.unwrap($.NSURL.URLWithString(address).path))
  }
  return files
}

function writeClipboard({ text, html, image, files = [] }) {
  const board = $.NSPasteboard.generalPasteboard
  // Has to come before writing, since it makes this process the owner of the clipboard. Without
  // any content the call just empties it.
  board.clearContents
  const item = $.NSPasteboardItem.alloc.init
  if (text !== undefined) item.setStringForType($(text), $(forms.text))
  if (html !== undefined) item.setStringForType($(html), $(forms.html))
  if (image !== undefined) item.setDataForType(bytesOf(image), $('public.png'))
  const contents = $.NSMutableArray.array
  // Text, HTML and picture are forms of one item, from which the receiver picks; files are added
  // as objects of their own.
  if (item.types.count > 0) contents.addObject(item)
  for (const file of files) contents.addObject($.NSURL.fileURLWithPath($(file)))
  if (contents.count > 0 && !board.writeObjects(contents))
    throw new Error('another program holds the clipboard')
}

const calls = {
  displays() {
    const found = []
    // The display with the menu bar comes first. The order must stay, since layoutOf takes the
    // first as primary and measures all heights from it.
    const screens = $.NSScreen.screens
    for (let at = 0; at < screens.count; at++) {
      const screen = screens.objectAtIndex(at)
      found.push({
        id: ObjC.unwrap(screen.deviceDescription.objectForKey($('NSScreenNumber'))),
        frame: areaOf(screen.frame),
        visibleFrame: areaOf(screen.visibleFrame),
        scale: screen.backingScaleFactor,
      })
    }
    return found
  },
  cursor() {
    const { x, y } = $.NSEvent.mouseLocation
    return { x, y }
  },
  setTray,
  removeTray({ id }) {
    const tray = trays.get(id)
    if (tray) $.NSStatusBar.systemStatusBar.removeStatusItem(tray.item)
    trays.delete(id)
  },
  readClipboard: ({ form }) => readClipboard(form),
  writeClipboard,
  moveToTrash({ path }) {
    const address = $.NSURL.fileURLWithPath($(path))
    if (!$.NSFileManager.defaultManager.trashItemAtURLResultingItemURLError(address, null, null)) {
      throw new Error(`${path} cannot be moved to the trash`)
    }
  },
}

/**
 * Answers under the id of the request, with either a result or an error. Calls that return nothing
 * answer null, because JSON would leave out an undefined result.
 */
function answer(line) {
  const { id, call, request } = JSON.parse(line)
  try {
    if (!(call in calls)) throw new Error(`the host knows no ${call}`)
    write({ id, result: calls[call](request) ?? null })
  } catch (error) {
    write({ id, error: String(error.message ?? error) })
  }
}

const input = $.NSFileHandle.fileHandleWithStandardInput
let pending = $.NSMutableData.data

/** A request may come in parts, and a part may end within a letter: only whole lines are read as text. */
function take(data) {
  pending.appendData(data)
  // No letter of several bytes in UTF-8 contains the byte of a line break, so a break at the end
  // means whole letters and whole lines. A part with one line and half of the next waits until the
  // second line is complete.
  const last = pending.subdataWithRange($.NSMakeRange(pending.length - 1, 1))
  if (ObjC.unwrap($.NSString.alloc.initWithDataEncoding(last, utf8)) !== '\n') return
  const lines = ObjC.unwrap($.NSString.alloc.initWithDataEncoding(pending, utf8))
  pending = $.NSMutableData.data
  for (const line of lines.split('\n')) if (line) answer(line)
}

/**
 * Serves twice: its keys are the notifications to listen for, its values the words told to the
 * client.
 */
const told = {
  NSWorkspaceWillSleepNotification: 'suspend',
  NSWorkspaceDidWakeNotification: 'resume',
  NSWorkspaceWillPowerOffNotification: 'shutdown',
  'com.apple.screenIsLocked': 'lock',
  'com.apple.screenIsUnlocked': 'unlock',
}

// Cocoa calls back only objects with selectors, so this class receives notifications, menu choices
// and clicks. The colon in a name stands for the one argument, whose type is listed.
ObjC.registerSubclass({
  name: 'KorvaneHost',
  methods: {
    'inputCame:': {
      types: ['void', ['id']],
      implementation() {
        const data = input.availableData
        // It ends with the client; icons go with it.
        if (data.length === 0) return application.terminate(null)
        take(data)
        // One wait reports one part of the input, so it must be renewed here or no further request
        // would be read.
        input.waitForDataInBackgroundAndNotify
      },
    },
    'powerChanged:': {
      types: ['void', ['id']],
      implementation: notification => tell('power', told[ObjC.unwrap(notification.name)]),
    },
    'displaysChanged:': { types: ['void', ['id']], implementation: () => tell('displays') },
    'menuChosen:': {
      types: ['void', ['id']],
      implementation(item) {
        const id = ObjC.unwrap(item.representedObject)
        if (id !== undefined) tell('menu', { id: item.tag, item: id })
      },
    },
    'trayClicked:': {
      types: ['void', ['id']],
      implementation(button) {
        // Counted upwards from the lower edge, as in cursor.
        const { x, y } = $.NSEvent.mouseLocation
        const rightUp = 4
        const event = application.currentEvent
        const isRight = event.type === rightUp
        // A double click is told as click and then doubleClick, since the first release has
        // already been sent when the second arrives.
        const isSecond = !isRight && event.clickCount === 2
        const id = button.tag
        // Told before the menu opens, because the call that shows the menu returns only when it
        // has closed.
        tell('tray', { id, what: isRight ? 'rightClick' : isSecond ? 'doubleClick' : 'click', x, y })
        const { menu } = trays.get(id) ?? {}
        if (isRight && menu) menu.popUpMenuPositioningItemAtLocationInView(null, $.NSMakePoint(0, 0), button)
      },
    },
  },
})
/**
 * Menus and buttons refer to this object, which works because requests are read only after this
 * line. Targets and observers are not retained, so the constant also keeps it alive.
 */
const host = $.KorvaneHost.alloc.init

const listen = (center, selector, name) => center.addObserverSelectorNameObject(host, selector, $(name), null)
const ownCenter = $.NSNotificationCenter.defaultCenter
listen(ownCenter, 'inputCame:', 'NSFileHandleDataAvailableNotification')
listen(ownCenter, 'displaysChanged:', 'NSApplicationDidChangeScreenParametersNotification')
for (const name of Object.keys(told)) {
  // Sleep, wake and power off are posted in the workspace's own center, the lock of the screen
  // only in the distributed one.
  const isOfWorkspace = name.startsWith('NS')
  const center = isOfWorkspace
    ? $.NSWorkspace.sharedWorkspace.notificationCenter
    : $.NSDistributedNotificationCenter.defaultCenter
  listen(center, 'powerChanged:', name)
}
// The first wait has to be set up before run, which does not return while the application lives.
input.waitForDataInBackgroundAndNotify
application.run
