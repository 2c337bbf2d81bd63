import { commandChannels, getterChannels, notificationChannels, requestChannels } from '../../shared/bridge/channels';
import type { Getters } from '../../shared/bridge/channels';
import type { DesktopConf } from '../../shared/desktop_conf';
import { installBridge } from './install_bridge';

export interface BridgeValues {
  /** The WebSocket of the page channels, with the secret. */
  address: string;
  getters: Getters;
  desktopConf: DesktopConf;
}

/** The script that installs `hostBridge` and `desktopConf`. It holds the secret: it is never served or stored. */
export function createBridgeScript({ address, getters, desktopConf }: BridgeValues): string {
  const data = {
    address,
    desktopConf,
    getters: Object.entries(getterChannels).map(([name, channel]) => [name, getters[channel]]),
    commands: Object.entries(commandChannels),
    requests: Object.entries(requestChannels),
    notifications: Object.entries(notificationChannels),
  };
  return `(${installBridge.toString()})(${JSON.stringify(data)});`;
}
