/** What the agent does for a task, as a task's page reads it. */

export interface HarnessRun {
  id: string;
  /** "queued", "running" and "cancelling" are active; everything else has ended. */
  status: string;
  request_summary: string;
  final_report?: string;
  delivery?: { state: string };
  pending_approval_count?: number;
}

export interface HarnessApproval {
  id: number | string;
  run_id: string;
  summary: string;
  preview?: { fields?: { label: string; value: string }[] };
}
