import type { HostBridge } from '../../../shared/bridge/host_bridge';
import type { DesktopConf } from '../../../shared/desktop_conf';

declare global {
  /** Both are installed by the main process before the page's own scripts run. */
  var hostBridge: HostBridge;
  var desktopConf: DesktopConf;
}
