import Papa from 'papaparse';
import { splitTextToEmails } from '../../base/email/email';

export const MAX_NUMBER_ROWS_TO_PREVIEW = 8;

/** What is needed of a file, however long it is. */
export interface CsvTable {
  firstRows: string[][];
  rowCount: number;
  /** By column, one for each cell that holds an address. */
  addresses: Map<number, string[]>;
}

/** Finds out by itself what stands between the cells. */
export function readTable(text: string): CsvTable {
  const { data: rows } = Papa.parse<string[]>(text, { skipEmptyLines: 'greedy' });
  const addresses = new Map<number, string[]>();
  for (const row of rows) {
    for (const [column, cell] of row.entries()) {
      const [address] = cell.includes('@') ? splitTextToEmails(cell) : [];
      if (!address) continue;
      const found = addresses.get(column) ?? [];
      found.push(address);
      addresses.set(column, found);
    }
  }
  return { firstRows: rows.slice(0, MAX_NUMBER_ROWS_TO_PREVIEW), rowCount: rows.length, addresses };
}
