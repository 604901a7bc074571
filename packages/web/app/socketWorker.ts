import { relaySocket } from '#im/client/relayedSocket'
import { socketOpener } from '#im/client/webSocket'

relaySocket(self, socketOpener(WebSocket))
