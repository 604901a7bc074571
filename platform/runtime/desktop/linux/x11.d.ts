/**
 * Types for the part of the X11 client in use here, with no code of its own. Requests go out
 * through the client; those with an answer take a required callback, while the others take an
 * optional one or none. Events of all kinds arrive through one listener in one common shape, told
 * apart by name. The numbers for screens and key codes come with the display that createClient
 * passes to its callback.
 */
declare module 'x11' {
  type Done<Answer = void> = (error: Error | null, answer: Answer) => void

  /** The part of the client library that the Linux adapter uses. */
  interface XClient {
    readonly atoms: Record<string, number>
    on(event: 'event', listener: (event: XEvent) => void): this
    on(event: 'error', listener: (error: Error & { error?: number }) => void): this
    on(event: 'end', listener: () => void): this
    removeListener(event: 'event', listener: (event: XEvent) => void): this
    /**
     * Each extension answers with an object of its own shape. With never as the answer, a callback
     * for any shape fits, and the caller has to name the right one.
     */
    require(extension: string, done: Done<never>): void
    /**
     * Picks a number on the client's side without asking the server, which is why CreateWindow
     * takes the id instead of returning it.
     */
    AllocID(): number
    InternAtom(onlyIfExists: boolean, name: string, done: Done<number>): void
    CreateWindow(
      id: number,
      parent: number,
      x: number,
      y: number,
      width: number,
      height: number,
      border?: number,
      depth?: number,
      kind?: number,
      visual?: number,
      values?: Record<string, number>,
    ): void
    ChangeWindowAttributes(window: number, values: Record<string, number>, done?: Done): void
    GetWindowAttributes(window: number, done: Done<{ mapState: number; overrideRedirect: boolean }>): void
    /**
     * The position is relative to the parent, which may be a window manager's frame. For the place
     * on the screen, translate the point 0, 0 to the root.
     */
    GetGeometry(
      window: number,
      done: Done<{ xPos: number; yPos: number; width: number; height: number }>,
    ): void
    QueryTree(window: number, done: Done<{ parent: number; children: number[] }>): void
    MapWindow(window: number, done?: Done): void
    UnmapWindow(window: number, done?: Done): void
    ConfigureWindow(window: number, values: Record<string, number>, done?: Done): void
    RaiseWindow(window: number): void
    DestroyWindow(window: number): void
    /**
     * The format is the number of bits in one item: 8 for text, 32 for atoms, window ids and
     * cardinals.
     */
    ChangeProperty(
      mode: number,
      window: number,
      name: number,
      type: number,
      format: number,
      data: Buffer | string | number[],
      done?: Done,
    ): void
    DeleteProperty(window: number, name: number, done?: Done): void
    /**
     * Offset and length count units of four bytes, so a length of 100 reads at most 400 bytes.
     * What remains beyond that is told in bytesAfter.
     */
    GetProperty(
      remove: number,
      window: number,
      name: number,
      type: number,
      offset: number,
      length: number,
      done: Done<{ type: number; format: number; bytesAfter: number; data: Buffer }>,
    ): void
    SetSelectionOwner(owner: number, selection: number, time?: number): void
    GetSelectionOwner(selection: number, done: Done<number>): void
    /**
     * The answer comes later as an event, not through a callback.
     */
    ConvertSelection(
      requestor: number,
      selection: number,
      target: number,
      property: number,
      time?: number,
    ): void
    SendEvent(window: number, propagate: number, mask: number, event: Record<string, unknown>): void
    SendClientMessage(
      destination: number,
      window: number,
      type: number,
      format: number,
      data: number[],
      mask?: number,
    ): void
    GetInputFocus(done: Done<{ focus: number }>): void
    SetInputFocus(window: number, revertTo: number, time?: number): void
    TranslateCoordinates(
      from: number,
      to: number,
      x: number,
      y: number,
      done: Done<{ destX: number; destY: number }>,
    ): void
    QueryPointer(window: number, done: Done<{ rootX: number; rootY: number }>): void
    /**
     * Modifiers come before the key here but after it in UngrabKey. Both are numbers, so the
     * compiler does not notice a swap.
     */
    GrabKey(
      window: number,
      ownerEvents: number,
      modifiers: number,
      key: number,
      pointerMode: number,
      keyboardMode: number,
      done?: Done,
    ): void
    UngrabKey(window: number, key: number, modifiers: number): void
    /**
     * One row for each key code from the first on, holding the symbols by shift level. With 8 as
     * first, row 30 belongs to code 38.
     */
    GetKeyboardMapping(first: number, count: number, done: Done<number[][]>): void
    terminate(): void
  }

  interface XEvent {
    name: string
    wid: number
    event?: number
    parent?: number
    atom?: number
    state?: number
    detail?: number
    mode?: number
    keycode?: number
    /**
     * Lock keys are in this mask too: ctrl with number lock gives 4 + 16 = 20, so compare only
     * after masking.
     */
    buttons?: number
    time: number
    overrideRedirect?: boolean | number
    requestor: number
    selection: number
    target: number
    property: number
  }

  interface XDisplay {
    readonly client: XClient
    readonly screen: { root: number; pixel_width: number; pixel_height: number }[]
    readonly min_keycode: number
    readonly max_keycode: number
    /**
     * Counted in units of four bytes, not in bytes.
     */
    readonly max_request_length: number
  }

  const x11: {
    eventMask: Record<string, number>
    /**
     * An entry is either the code itself or an object around it, so readers must handle both.
     */
    keySyms: Record<string, { code: number } | number>
    createClient(done: (error: Error | null, display: XDisplay) => void): XClient
  }
  export default x11
  export type { XClient, XDisplay, XEvent }
}
