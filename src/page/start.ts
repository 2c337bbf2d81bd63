import './base/bridge/host_bridge';
import './css/index.css';

const place = document.querySelector('p');
const { platform } = hostBridge.getOsData();
if (place) place.textContent = `Zuvo ${hostBridge.getAppVersion()} on ${platform}`;
hostBridge.log('The page has started');
