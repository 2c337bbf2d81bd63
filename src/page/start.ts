/*
 * Brings up the page, in an order that matters: first the bridge to the host, then language and
 * settings, then failure reports and page-wide listeners, and last the application itself. Opened
 * outside the program's window, it loads extra code for the browser, which must let the visitor in
 * before the application starts. The listeners reach the application through the shared
 * `application` variable, which stays undefined until `startApplication` sets it, so they have to
 * cope with its absence.
 */
import './base/bridge/host_bridge';
import './styles';
import dayjs from 'dayjs';
import { i18n, useI18n } from '../shared/i18n/current';
import { I18n } from '../shared/i18n/i18n';
import { conf, configureDesktop } from './base/conf';
import { startDayClock } from './base/date/day_clock';
import { ErrorReporting, logFailuresTo, reportFailure } from './base/error_reporting/error_reporting';
import { onHandlerError } from './base/halvoran/emitter';
import { Events } from './base/halvoran/events';
import { loadLazyCodeWhenIdle } from './base/lazy';
import { guardUnload, UnloadGuard, warnOfUnsent } from './base/page_life/unload_guard';
import { watchSleep } from './base/page_life/sleep';
import { watchVisibility } from './base/page_life/visibility';
import type { Halvoran } from './controller/halvoran';
import { ignoreStrayDrops } from './kit/drop_zone';
import { hideMissingPictures } from './kit/missing_pictures';
import { pasteByMouseWithinFields } from './kit/mouse_paste';
import { followOwnLinksByEnter } from './kit/own_links';
import { selectAllWithinFields } from './kit/select_all';
import { ignoreSurplusPresses } from './kit/surplus_presses';
import { tellFullFields } from './kit/text_limits';
import { keepTypedAhead } from './kit/typed_ahead';
import { showUpgrade } from './kit/upgrade_notice';
import { warmIconsWhenIdle } from './kit/warm_icons';
import { hasFilesOnTheWay } from './sync/upload/on_the_way';

let application: Halvoran | undefined;

/** A share link has opened the page outside the program's window. */
const inBrowser = 'hostBridge' in globalThis ? undefined : await import('./controller/in_browser');
// Comes before the first use of `hostBridge` below, which is called without a check.
inBrowser?.standInForHost();
// Asked anew at each call; until the application exists the answer is `false`.
inBrowser?.reopenLinks(() => application?.controller?.service.isAuthenticated() ?? false);

/**
 * Gets functions instead of values, so it sees the application once there is one, and the code of
 * the question is fetched only when it is asked.
 */
const guard = new UnloadGuard({
  getApplication: () => application,
  close: () => window.close(),
  reload: () => location.reload(),
  keepWindow: (isKept) => hostBridge.keepWindow(isKept),
  confirmLoss: async (...losses) => (await import('./controller/unsafe_edits')).confirmLoss(...losses),
});

// Must precede the uses of `i18n` below, the splash text among them.
useI18n(
  new I18n({
    locale: hostBridge.getLocale(),
    localesData: hostBridge.getLocalesData(),
    languages: hostBridge.getLanguages(),
    skipUserLanguageCheck: hostBridge.getSkipUserLanguageCheck(),
    supportEmail: desktopConf.supportEmail,
    switchLocale: (locale) => {
      // The guard is told first, so that it already knows when the host acts on the new locale.
      guard.skipOnce();
      hostBridge.setLocale(locale);
    },
  }),
);
/**
 * A locale such as `pt_BR` becomes `pt-BR` for the document and `pt-br` for dayjs, whose locale
 * names are in lower case.
 */
const language = i18n.locale.replace('_', '-');
document.documentElement.lang = language;
dayjs.locale(language.toLowerCase());
configureDesktop(desktopConf, hostBridge.getOsData());

logFailuresTo((line) => hostBridge.log(line));
onHandlerError((error, event) => reportFailure(`A handler of "${event}" failed`, error));
addEventListener('error', ({ error }) => {
  // Without an error it is a mere notice of the browser, such as that of a late size observer.
  if (error) reportFailure('Uncaught', error);
});
addEventListener('unhandledrejection', ({ reason }) => reportFailure('Unhandled', reason));
if (conf.env === 'production') {
  ErrorReporting.setMetadata('runEnv', 'desktop');
  ErrorReporting.setMetadata('desktopVersion', hostBridge.getAppVersion());
}

startDayClock();
watchVisibility();
watchSleep();
ignoreStrayDrops();
ignoreSurplusPresses();
followOwnLinksByEnter();
hideMissingPictures();
keepTypedAhead();
selectAllWithinFields();
pasteByMouseWithinFields();
tellFullFields();
// The function is passed, not its result, so that messages and files are counted at the moment of
// asking.
if (inBrowser) warnOfUnsent(() => hasUnsentMessages() || hasFilesOnTheWay());
else {
  guardUnload(guard);
  // A sideways swipe that finds nothing to scroll would leave the screen. In ordinary browsers people expect that.
  document.documentElement.style.overscrollBehaviorX = 'none';
}
hostBridge.handleServiceUpgrade(showUpgrade);
hostBridge.handleDeepLink((url) => Events.trigger('handle-deep-link', url));
showSplash();

try {
  // In the program's window the address is not looked at. In a browser the application starts only
  // after `enterByAddress` has agreed; otherwise the splash screen stays and explains why.
  if (!inBrowser || (await inBrowser.enterByAddress())) await startApplication();
  else showRefusal();
} catch (error) {
  reportFailure('The application did not start', error);
  // Loaded only on failure. The `try` also covers code that could not be fetched, since the import
  // of the application happens within it.
  const { Alert } = await import('./base/alert/alert');
  Alert.error(i18n.getSingular('Zuvo could not start. Please close it and start it again.'));
}

async function startApplication(): Promise<void> {
  // Loaded after the language is known: some modules translate their texts while they are loaded.
  const { Halvoran } = await import('./controller/halvoran');
  // Set before `start` is awaited, so the guard and the other listeners can reach the application
  // while it is still starting.
  application = new Halvoran();
  if (conf.env !== 'production') Object.assign(globalThis, { halvoran: application });
  // Registered before `start`, so that an update during the start is not missed.
  Events.once('app/content/updated', () => {
    // A timer set within a frame runs once that is drawn and the page is free.
    requestAnimationFrame(() => setTimeout(() => performance.mark('first-screen')));
    // The first screen stands for a moment before the code of the others is fetched.
    setTimeout(() => void Promise.all([loadLazyCodeWhenIdle(), warmIconsWhenIdle()]), 1000);
  });
  await application.start();
}

/**
 * Does nothing once the splash text is gone. The role `alert` makes screen readers announce the
 * new text.
 */
function showRefusal(): void {
  const text = document.querySelector('#splash p');
  if (!text) return;
  text.role = 'alert';
  text.textContent = i18n.getSingular(
    'This board is not public, or no longer exists. Its members open it in Zuvo. If you are none, ask whoever gave you the link.',
  );
}

function showSplash(): void {
  const text = document.querySelector('#splash p');
  if (text) text.textContent = i18n.getSingular('Loading...');
  const badge = document.querySelector<HTMLAnchorElement>('#brand-badge');
  const { url } = conf.services.home;
  // The badge is shown only when there is an address for it to lead to.
  if (badge && url) Object.assign(badge, { href: url, hidden: false });
}

function hasUnsentMessages(): boolean {
  // Each step may be missing during the start or without a user, and that counts as nothing
  // unsent. Only messages of the current user are counted.
  const outbound = application?.controller?.entityManager?.getOutboundMessageManager();
  return !!outbound?.user && outbound.countUnsentMessages(outbound.user.id) > 0;
}
