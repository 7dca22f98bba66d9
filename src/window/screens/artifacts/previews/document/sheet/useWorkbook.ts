import { type Dispatch, type SetStateAction, useEffect, useState } from 'react';
import { DocumentWorker } from '../file/DocumentWorker';
import type { DocumentFailureReason } from '../file/failure';
import type { SheetAnswer, SheetCell, SheetRequest } from './types';

export interface LoadedSheet {
  rows: SheetCell[][];
  /** Includes those that are still on their way. */
  rowCount: number;
  colWidths: number[];
  isCut: boolean;
}

interface Workbook {
  names: string[];
  /** By their place in the workbook. Those that nobody has looked at are not there. */
  sheets: Record<number, LoadedSheet | undefined>;
  error?: DocumentFailureReason;
}

/**
 * The sheets of a file. Each is read when it is the active one. After a change of the file the old sheets stay until
 * there is something new to see.
 */
export function useWorkbook(data: ArrayBuffer | null, fileName: string, active: number): Workbook {
  const [workbook, setWorkbook] = useState<Workbook>({ names: [], sheets: {} });
  const [reader, setReader] = useState<WorkbookReader>();

  useEffect(() => {
    if (!data) return;
    const created = new WorkbookReader(data, fileName, setWorkbook);
    setReader(created);
    return () => created.dispose();
  }, [data, fileName]);

  useEffect(() => reader?.show(active), [reader, active]);
  return workbook;
}

class WorkbookReader {
  private readonly worker: DocumentWorker<SheetRequest, SheetAnswer>;
  private readonly change: Dispatch<SetStateAction<Workbook>>;
  private readonly asked = new Set<number>();
  private workbook: Workbook = { names: [], sheets: {} };

  constructor(bytes: ArrayBuffer, fileName: string, change: Dispatch<SetStateAction<Workbook>>) {
    this.change = change;
    this.worker = new DocumentWorker(new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' }), {
      onAnswer: answer => this.take(answer),
      onFailure: error => change(last => ({ ...last, error })),
    });
    this.worker.ask({ bytes, fileName });
  }

  show(sheet: number): void {
    if (this.asked.has(sheet)) return;
    this.asked.add(sheet);
    this.worker.ask({ sheet });
  }

  dispose(): void {
    this.worker.dispose();
  }

  private take(answer: SheetAnswer): void {
    if ('names' in answer) {
      this.workbook.names = answer.names;
      return;
    }
    const { sheet, from, rows, ...about } = answer;
    const known = from === 0 ? [] : (this.workbook.sheets[sheet]?.rows ?? []);
    const loaded = { ...about, rows: [...known, ...rows] };
    if (loaded.rows.length === loaded.rowCount) this.worker.settled();
    this.workbook = { ...this.workbook, sheets: { ...this.workbook.sheets, [sheet]: loaded } };
    this.change(this.workbook);
  }
}
