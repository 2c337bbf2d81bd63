/*
 * Holds the page's settings in one object that is filled with web defaults when the module loads.
 * configureDesktop later changes that same object in place, so importers see the new values
 * through conf, while a value copied out of it earlier stays as it was. It therefore has to run
 * before other code reads settings that depend on the desktop.
 */
import { version } from '../../../package.json';
import type { OsData } from '../../shared/bridge/values';
import { createDesktopConf, type DesktopConf, type DesktopServices } from '../../shared/desktop_conf';
import { discussionUuidNamespace } from '../../shared/ids';
import { merge } from '../../shared/json';

/** The page's settings. Nothing changes them after the start. */
export interface Conf extends DesktopConf {
  /**
   * False by default; configureDesktop turns both this and localAuth on.
   */
  supportOffline: boolean;
  localAuth: boolean;
  /** `desktop` once the program has started; absent until then. */
  runEnv?: string;
  source: { name: string; version: string; deployed: string };
  /**
   * Starts as 'web'. The start puts in a name from sourceNames, or the system's own name where
   * that table has none.
   */
  platform: string;
  assetPath: string;
  /** Where pictures of emoji lie: those packaged with the program, unless covers shared with other clients need another place. */
  emojiPictures: string;
  sync: { usePubnub: boolean; usePolling: boolean; pollingFrequency: number; showSyncUI: boolean };
  isEdge: boolean;
  isSafari: boolean;
  refreshDependencyMarkers: boolean;
  isBrindlewick: boolean;
  tooltip: { delay: { short: number } };
  /**
   * Taken from the constant below, so a value added or renamed there changes this type as well.
   */
  canvas: typeof canvas;
  export: {
    landscapeDimensions: { width: number; height: number };
    portraitDimensions: { width: number; height: number };
  };
  releaseDates: typeof releaseDates;
  tracking: { mixpanelTrackFrom: string };
  discussionUuidNamespace: string;
  /**
   * The desktop's services and one more, which the defaults here add with an empty url.
   */
  services: DesktopServices & { announcements: { url: string } };
  supportUrl: string;
  fieldValidation: { FULLNAME_MAX_LENGTH: number; PASSWORD_MIN_LENGTH: number; PASSWORD_MAX_LENGTH: number };
  MAX_ALLOWED_PASTED_EMAILS: number;
  MAX_ALLOWED_INVITES: number;
  zuvoPartnerAssets: Record<string, PartnerAssets>;
  /** No table sets these two: they count as false. */
  device?: string;
  enableAnnouncekitSegmentation?: boolean;
}

export interface PartnerAssets {
  url: string;
  logo: string;
  logoHeight: number;
  label: string;
  templateLabel: string;
  templateIcon: string;
}

const canvas = {
  node: { animShrinkDuration: 400, animaRevertDuration: 400, animFadeDuration: 750 },
  dependency: {
    arrowHeadSize: 12,
    arrowHeadOffset: 4,
    intersectOffset: 25,
    taskGap: 4,
    deleteOffsetX: -16,
    deleteOffsetY: -20,
    flipOffsetX: -36,
    flipOffsetY: -28,
    showControlsTimeout: 150,
    hideControlsTimeout: 750,
    controlFadeDuration: 400,
    hoverArrowThickness: 20,
  },
  preview: { previewOpacity: 0.75, taskDropPreviewDelay: 500, noDropFontSize: 12, noDropMessageMaxWidth: 250 },
  size: { width: 12_000, height: 12_000 },
};

const releaseDates = {
  privacyPolicyUpdate: '2018-05-25T00:00:00Z',
  whiteboardOnboarding: '2021-02-05T12:00:00.000Z',
  teamsTermsUpdate: '2021-10-22T10:00:00Z',
  trial: '2019-04-30 13:00',
};

/**
 * Created once and used twice below: for the top level and again for the services.
 */
const desktopDefaults = createDesktopConf();

/**
 * Keys written after the first spread replace whole records. That is why services spreads the
 * desktop's services again: without it, only announcements would be left.
 */
export const conf: Conf = {
  ...desktopDefaults,
  supportOffline: false,
  localAuth: false,
  source: { name: 'web', version, deployed: 'Tue, 21 Mar 2023 13:19:48 GMT' },
  platform: 'web',
  assetPath: '',
  emojiPictures: '/assets/emoji',
  sync: { usePubnub: true, usePolling: true, pollingFrequency: 300_000, showSyncUI: false },
  isEdge: false,
  isSafari: false,
  refreshDependencyMarkers: false,
  isBrindlewick: false,
  tooltip: { delay: { short: 300 } },
  canvas,
  export: {
    landscapeDimensions: { width: 3508, height: 2480 },
    portraitDimensions: { width: 2480, height: 3508 },
  },
  releaseDates,
  tracking: { mixpanelTrackFrom: '2018-08-07 13:55' },
  discussionUuidNamespace,
  services: { ...desktopDefaults.services, announcements: { url: '' } },
  supportUrl: '',
  fieldValidation: { FULLNAME_MAX_LENGTH: 127, PASSWORD_MIN_LENGTH: 8, PASSWORD_MAX_LENGTH: 255 },
  MAX_ALLOWED_PASTED_EMAILS: 20,
  MAX_ALLOWED_INVITES: 100,
  zuvoPartnerAssets: {
    pellbrook: {
      url: '',
      logo: '/images/partners/pellbrook.svg',
      logoHeight: 28,
      label: 'PELLBROOK LIMITED',
      templateLabel: 'Pellbrook',
      templateIcon: '/images/partners/pellbrook_icon.svg',
    },
  },
};

/**
 * The keys are platform names as the system reports them; the values serve as both the source name
 * and the platform.
 */
const sourceNames: Record<string, string> = {
  darwin: 'mac-desktop',
  win32: 'windows-desktop',
  linux: 'linux-desktop',
};

/** Called once by the start of the page: lays this start's settings and the desktop's values over the defaults. */
export function configureDesktop(desktopConf: DesktopConf, osData: OsData): void {
  // This comes first, so that the values set below win over the same keys in desktopConf. The
  // result is not used: the merge has to change conf itself.
  merge({ conf }, { conf: { ...desktopConf } });
  // The check for an own key keeps inherited names such as toString from being found. 'win32'
  // gives 'windows-desktop', 'freebsd' gives undefined.
  const sourceName = Object.hasOwn(sourceNames, osData.platform) ? sourceNames[osData.platform] : undefined;
  // For an unknown system the source name stays what it was, while the platform on the next line
  // takes the system's name.
  conf.source.name = sourceName ?? conf.source.name;
  conf.platform = sourceName ?? osData.platform;
  // C:\Zuvo\public becomes C:/Zuvo/public; a path without backslashes stays the same.
  conf.assetPath = osData.assetPath.replaceAll('\\', '/');
  conf.runEnv = 'desktop';
  conf.localAuth = true;
  conf.supportOffline = true;
  // Only this one field is set, so the polling settings beside it stay.
  conf.sync.showSyncUI = true;
}
