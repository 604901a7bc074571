/**
 * Waits for the client to end and puts the new bundle into its place. A bundle that is moved in whole is new to the
 * system, which then shows its new icon, and keeps no file of the old one.
 */
export const swapScript = (pid: number): string => `#!/bin/bash
set -e

for _ in $(seq 60); do
  kill -0 ${pid} 2>/dev/null || break
  sleep 0.5
done

NEW_COPY="$DEST_APP.new.$$"
BACKUP="$DEST_APP.old.$$"
rm -rf "$NEW_COPY" "$BACKUP"

icons() {
  find "$1/Contents/Resources" -maxdepth 1 -name '*.icns' -exec cat {} + 2>/dev/null | md5
}
ICONS_BEFORE="$(icons "$DEST_APP")"

if ditto "$SOURCE_APP" "$NEW_COPY" && mv "$DEST_APP" "$BACKUP"; then
  if mv "$NEW_COPY" "$DEST_APP"; then
    rm -rf "$BACKUP"
  else
    mv "$BACKUP" "$DEST_APP"
    rm -rf "$NEW_COPY"
  fi
else
  # the user may not write beside the bundle
  rm -rf "$NEW_COPY"
  ditto "$SOURCE_APP" "$DEST_APP"
fi

if [ -n "$NEW_APP_NAME" ]; then
  RENAMED="$(dirname "$DEST_APP")/$NEW_APP_NAME"
  if [ "$RENAMED" != "$DEST_APP" ]; then
    rm -rf "$RENAMED"
    mv "$DEST_APP" "$RENAMED"
    DEST_APP="$RENAMED"
  fi
fi

touch "$DEST_APP"
LSREGISTER=/System/Library/Frameworks/CoreServices.framework/Frameworks/LaunchServices.framework/Support/lsregister
[ ! -x "$LSREGISTER" ] || "$LSREGISTER" -f "$DEST_APP" || true

# a pinned tile keeps the old icon
[ "$ICONS_BEFORE" = "$(icons "$DEST_APP")" ] || killall Dock || true

[ -z "$OPENS" ] || open -n "$DEST_APP"
[ -z "$REMOVE_STAGING" ] || rm -rf "$REMOVE_STAGING"
rm -f "$SCRIPT_SELF"
`
