/**
 * A waiting window's page hears it as an event before that closes, by whatever means. It prevents that where the user would
 * lose something, and closes the window itself once he has agreed.
 */
export const windowClosing = 'window-closing'
