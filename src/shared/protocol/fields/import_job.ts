import type { JobStatus } from './export_job';

/** One map that is brought in. */
export interface ImportJobItem {
  status: JobStatus;
  /** Set when the item failed. */
  error?: unknown;
  data?: { mindmapId?: string; mindmapFilename?: string; tvxFileName?: string };
  result?: { paperIds?: string[] };
}

/** Made and kept up to date by the service; a client only cancels it. */
export interface ImportJobFields {
  createdBy?: string;
  type?: string;
  status: JobStatus;
  items: ImportJobItem[];
}
