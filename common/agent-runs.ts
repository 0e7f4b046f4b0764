/** What the agent does for a task, as a task's page reads it. */

export interface HarnessRun {
  id: string;
  /** The conversation in which it stands. */
  thread_id?: string;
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

/** Something that the assistant promised to come back to. */
export interface AiFollowup {
  id: number | string;
  title: string;
  note?: string;
}

/** A connector, with what the user has granted the agent of it. */
export interface HarnessExtension {
  id: string;
  kind: string;
  label: string;
  /** "enabled", or not. */
  status: string;
  availability: string;
  scopes: string[];
  granted_scopes?: string[];
}

export interface HarnessConnectorReadiness {
  extension_id: string;
  /** "ready", or why not. */
  state: string;
  message: string;
}

export interface HarnessAuditHealth {
  /** "healthy", or not. */
  status: string;
  checked_runs: number;
  total_runs: number;
  invalid_runs: number;
  verification_errors: number;
  signed_events: number;
  checked_schedules: number;
  total_schedules: number;
  invalid_schedules: number;
  schedule_verification_errors: number;
  signed_schedule_events: number;
  checked_extensions: number;
  total_extensions: number;
  invalid_extensions: number;
  extension_verification_errors: number;
  signed_extension_events: number;
  signing_key_available: boolean;
}
