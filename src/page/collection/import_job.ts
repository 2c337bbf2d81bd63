/*
 * Gives import jobs a collection with the shared status queries.
 */
import type { ImportJob } from '../model/import_job';
import { CollectionJob } from './job_queries';

export class CollectionImportJob extends CollectionJob<ImportJob> {}
