/*
 * Gives export jobs a collection with the shared status queries.
 */
import type { ExportJob } from '../model/export_job';
import { CollectionJob } from './job_queries';

export class CollectionExportJob extends CollectionJob<ExportJob> {}
