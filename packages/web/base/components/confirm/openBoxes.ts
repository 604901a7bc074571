interface Box {
  close: () => void
}

const boxes = new Set<Box>()

/** Confirmations and error boxes share one fate: a launcher that closes its own takes the others away too. */
export const openBoxes = {
  add: (box: Box) => void boxes.add(box),
  drop: (box: Box) => void boxes.delete(box),
  closeAll() {
    const newestFirst = [...boxes].reverse()
    boxes.clear()
    for (const box of newestFirst) box.close()
  },
}
