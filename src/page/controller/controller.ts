import type { AnyEntity } from '../collection/entities';
import type { CollectionNotification } from '../collection/notification';
import type { Paper } from '../model/paper';
import type { Project } from '../model/project';
import type { ProjectBoard } from '../model/project_board';
import type { Service } from '../sync/api/service';
import type { EntityManager } from '../sync/entity_manager';
import type { RequestHandle } from '../sync/service_types';
import type { LocalStorage } from '../sync/storage/local_storage';
import type { App } from '../view/app/app';
import { Content, type ContentOptions } from './content';
import type { Session } from './session';

export type Board = Project | Paper | ProjectBoard;

export interface ControllerOptions {
  service: Service;
  /** The address of the sign-in site. */
  authUrl: string;
  storage: LocalStorage;
}

/** Leads from the start to the synchronised program, and to whatever is asked for in it. */
export class Controller {
  readonly service: Service;
  readonly authUrl: string;
  readonly storage: LocalStorage;
  /** The signed-in run; none on the sign-in screens. */
  session: Session | undefined;
  entityManager: EntityManager<Service> | undefined;
  notifications: CollectionNotification | undefined;
  viewApp: App | undefined;
  viewAuth: { remove(): void } | undefined;
  currentBoard: Board | undefined;
  /** The task, branch or whiteboard element whose details are open. */
  activeEntity: AnyEntity | undefined;
  retrieveEntityRequest: RequestHandle | null = null;
  /** Set by the whiteboard while a drawn shape waits to be saved. */
  projectBoardHasUnsavedShape = false;
  readonly #content = new Content(this);

  constructor({ service, authUrl, storage }: ControllerOptions) {
    this.service = service;
    this.authUrl = authUrl;
    this.storage = storage;
  }

  showAppContent(contentId: string, options: ContentOptions = {}): Promise<void> {
    return this.#content.show(contentId, options);
  }

  /** Starts the signed-in run and ends with the shell on screen. */
  async showApp(_options: ContentOptions = {}): Promise<void> {}

  /** Loads everything anew. */
  reInit(): void {
    this.session?.reInit();
  }

  showLogin(): void {}

  showSignup(_options: ContentOptions = {}): void {}

  showTwoFactorAuth(_options: ContentOptions): void {}

  showActivationRequired(_options: ContentOptions): void {}

  redirectSignup(): void {}

  async logout(_options: { force?: boolean; logoutAtServer?: boolean } = {}): Promise<void> {}
}
