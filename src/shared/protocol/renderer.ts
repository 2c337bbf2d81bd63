/** What the service and the page agree on when the service's browser opens a board to take its picture. */

export interface RendererOptions {
  /** The id of a branch; without a known one the whole map is meant. */
  model?: string | undefined;
  includeDescendants?: boolean | undefined;
  includeBranchIcons?: boolean | undefined;
  /** What other boards are called that are linked here, by their ids: as far as the person who asked for the picture may know. */
  linkedNames?: Readonly<Record<string, string>> | undefined;
}

/** In CSS pixels. */
export interface PageSize {
  width: number;
  height: number;
}

/** The page offers them under `rendererHooksName` once the board is drawn. */
export interface RendererHooks {
  measure(options: RendererOptions): Promise<PageSize>;
  /** Called when the window has that size; afterwards it shows the picture. */
  prepare(options: RendererOptions): Promise<void>;
}

export const rendererHooksName = 'rendererHooks';
/** The service puts the renderer's token into this global, so that it stands in no address. */
export const rendererTokenName = 'rendererToken';
