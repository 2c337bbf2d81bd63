export const JobStatuses = {
  NOT_STARTED: 'NOT_STARTED',
  IN_PROGRESS: 'IN_PROGRESS',
  COMPLETED: 'COMPLETED',
  CANCELLED: 'CANCELLED',
} as const;
export type JobStatus = keyof typeof JobStatuses;

/** One file or board of an export. */
export interface ExportJobItem {
  exportJobItemId: string;
  status: JobStatus;
  /** Set when the item failed. */
  error?: unknown;
  data?: {
    exportProjectBoardId?: string;
    pdfFileName?: string;
    imageFileName?: string;
    fileName?: string;
    filename?: string;
    exportedProjectBoardName?: string;
  };
  /** `url` is where the file lies; a client asks for its download location. */
  result?: { fileName?: string; url?: string; entityType?: 'PROJECT' | 'PAPER'; entityId?: string };
}

/** Made and kept up to date by the service; a client only cancels it. */
export interface ExportJobFields {
  createdBy?: string;
  /** `CSV_FILE`, `PROJECT_BOARD` (a whiteboard made into another board), or a kind of drawn file. */
  type?: string;
  status: JobStatus;
  items: ExportJobItem[];
}
