/*
 * Brings the page up and ties its parts together. `start` opens the stores, finds the client id
 * and the sign-ins, and passes on to `configure`, which builds the service, the controller and the
 * router in this order, since each needs the one before. The router starts last, once a token has
 * been set or the sign-in of another service has been left. If the stores can't be opened,
 * `configure` is not reached, and the page offers a reload while it keeps trying by itself.
 */
import { takeAbilities } from '../base/abilities';
import { Events } from '../base/halvoran/events';
import { setApi } from '../base/analytics/analytics';
import { lasting, openLasting } from '../base/cache/lasting';
import { Alert } from '../base/alert/alert';
import { conf } from '../base/conf';
import { ConsoleWrapper } from '../base/console_wrapper/console_wrapper';
import { ErrorReporting } from '../base/error_reporting/error_reporting';
import { faultOf } from '../../shared/data_faults';
import { i18n } from '../../shared/i18n/current';
import { Router } from '../base/router/router';
import { Service } from '../sync/api/service';
import { DocStore, type SignIn } from '../sync/storage/doc_store';
import { LocalStorage } from '../sync/storage/local_storage';
import { LocalStore } from '../sync/storage/local_store';
import { Controller } from './controller';
import { configureForDesktop, watchClipboardPermission } from './desktop_behaviour';

/** A full disk may have room again by then. */
const retryMs = 5000;

/** The root of the page: who this client is, the way to the service, the controller and the router. */
export class Halvoran {
  readonly localStorage = new LocalStorage();
  /**
   * Has to be set before `configure` runs, which hands it to the service.
   */
  clientId = '';
  service: Service | undefined;
  controller: Controller | undefined;
  router: Router | undefined;

  /**
   * Resolves also when the stores can't be opened: `controller` and `router` are then still
   * undefined, and the retry is under way.
   */
  async start(): Promise<void> {
    ConsoleWrapper.initialize();
    const { version, deployed } = conf.source;
    ErrorReporting.setVersion(`${version} ${deployed}`);
    ErrorReporting.setMetadata('version', `${version} ${deployed}`);
    console.log('HV:', { localAuth: conf.localAuth, supportOffline: conf.supportOffline });
    if (!conf.supportOffline) {
      await openLasting();
      // Without offline support the id is made anew at each start, and `configure` gets no token.
      this.clientId = crypto.randomUUID();
      console.log('HV: generated new clientId:', this.clientId);
      return this.configure({});
    }
    let signIn: SignIn | null | undefined;
    let formerSignIn: string | undefined;
    try {
      const isInProgram = conf.platform !== 'web';
      // The two are opened side by side, but both must be done before the first read below.
      await Promise.all([DocStore.setup(), openLasting(isInProgram ? new LocalStore('LASTING') : undefined)]);
      signIn = await DocStore.get('authToken');
      const former = await DocStore.get('formerSignIn');
      // The hash counts only with the service that it was stored for; under another address it
      // stays undefined.
      if (former?.service === conf.signInAddress) formerSignIn = former.hash;
      this.clientId = await this.#findClientId();
    } catch (error) {
      console.error('HV: unable to open the store', error);
      // A failed read, or a new client id that can't be written, ends here too, so nothing is
      // configured with half of the values.
      return this.#offerRetry(error);
    }
    return this.configure({ signIn, formerSignIn });
  }

  async configure({
    signIn,
    formerSignIn,
  }: {
    signIn?: SignIn | null | undefined;
    formerSignIn?: string | undefined;
  }): Promise<void> {
    console.log('HV: configure');
    const { localStorage: storage } = this;
    const { services, source } = conf;
    // The program was started with another service than before.
    const isOfOther = signIn?.service !== undefined && signIn.service !== conf.signInAddress;
    // The token of another service is not handed to this one. A sign-in stored without `service`
    // counts as belonging here, since `isOfOther` needs an address that is defined and differs.
    const token = isOfOther ? undefined : signIn?.token;
    const service = new Service({
      serviceConf: services,
      clientId: this.clientId,
      formerSignIn,
      sourceName: source.name,
      sourceVersion: source.version,
      agent: navigator.userAgent,
      storage,
      // The title comes after the spread, so it replaces one that the alert brings along.
      showAlert: (alert) => Alert.custom({ ...alert, title: i18n.getSingular('Something went wrong') }),
    });
    this.service = service;
    ConsoleWrapper.setApi(service.api);
    setApi(service.api);
    followAbilities(service);
    // Written at every start, also when false, so that the value of an earlier run doesn't linger.
    storage.set('authenticated', Boolean(token));
    // Waits for the callback, so the controller and the router are built only after the token has
    // been taken.
    if (token) await new Promise<void>((resolve) => service.setAuthToken(token, resolve));
    else if (conf.runEnv === 'desktop') await useStoredLocale();

    console.log('HV: configure.setup');
    const controller = new Controller({ service, authUrl: services.auth.url, storage });
    this.controller = controller;
    const router = new Router({ controller, storage: lasting });
    this.router = router;
    // Not before the router exists, since links to the program's own content navigate through it.
    if (conf.runEnv === 'desktop')
      configureForDesktop({ service, navigate: (path) => router.navigate(path, { trigger: true }) });
    watchClipboardPermission();
    console.log('HV: app version: ', source.version);
    // Needs the controller, and is awaited before the router starts, so that no route runs while
    // the other sign-in is being left. The service at hand isn't the one that gave this sign-in,
    // so it is not told.
    if (isOfOther) await controller.leave({ force: true, logoutAtServer: false, keepsCopy: true });
    router.start();
    console.log('HV: configure.setup.done');
  }

  /** The window is closing while local writes still run: nothing new begins, and they end in peace. */
  rest(): void {
    // Does nothing as long as there is no controller or no session.
    this.controller?.session?.rest();
  }

  /** The window stays after all. */
  goOn(): void {
    this.controller?.session?.goOn();
  }

  /**
   * An id, once stored, comes back at each later start. The write is awaited, so if it fails, the
   * new id is not used and `start` turns to the retry.
   */
  async #findClientId(): Promise<string> {
    const stored = await DocStore.get('clientId');
    if (stored) {
      console.log('HV: retrieved clientId:', stored);
      return stored;
    }
    const clientId = crypto.randomUUID();
    console.log('HV: no clientId found, generated new clientId: ', clientId);
    await DocStore.set('clientId', clientId);
    return clientId;
  }

  /**
   * Two ways out run side by side: the button reloads at once, and the timer reloads as soon as
   * the store can be opened. A reload begins with fresh memory, where a second call of `start`
   * would build on what the failed one left.
   */
  #offerRetry(error: unknown): void {
    const isDiskFull = faultOf(error, '').kind === 'full';
    Alert.custom(
      {
        type: 'error',
        title: i18n.getSingular('Something went wrong'),
        text: isDiskFull
          ? i18n.getSingular(
              'Your local data could not be opened: their disk is full, or it fails. Make room on it. Zuvo then goes on by itself.',
            )
          : i18n.getSingular('Your local data could not be opened.'),
        confirmButtonText: i18n.getSingular('Try again'),
      },
      () => location.reload(),
    );
    // The two functions call each other without a limit: the next wait of 5000 ms begins only
    // after an attempt has failed, so attempts don't overlap.
    const tryAgain = (): void => void DocStore.setup().then(() => location.reload(), waitAndTry);
    const waitAndTry = (): void => void setTimeout(tryAgain, retryMs);
    waitAndTry();
  }
}

/** Asks at the start, and whenever the service is back: it may be another version by then. */
function followAbilities({ api }: Service): void {
  // No answer, or a status other than 'AVAILABLE', leaves the abilities as they were.
  const ask = (): void => void api.status(({ body }) => body?.status === 'AVAILABLE' && takeAbilities(body));
  ask();
  Events.on('app:network', (state) => state === 'online' && ask());
}

/** Signed out, the page speaks the language that was chosen last; a change loads it anew. */
async function useStoredLocale(): Promise<void> {
  // `configure` waits for this before it builds the controller and the router, so they begin in
  // that language. With nothing stored, the language stays as it is.
  const locale = await DocStore.get('locale');
  if (locale) i18n.setLocale(locale);
}
