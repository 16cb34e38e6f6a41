/**
 * The tables of the offline store. Exports follow this order, and older stores gain what they lack when opened.
 * JSON documents are text; times made here are epoch milliseconds, the server's are text as it sent them.
 */
export const SCHEMA = `
CREATE TABLE IF NOT EXISTS metadata (key TEXT PRIMARY KEY, value TEXT NOT NULL);
CREATE TABLE IF NOT EXISTS contexts (id TEXT PRIMARY KEY, session TEXT NOT NULL, verified INTEGER NOT NULL);
CREATE TABLE IF NOT EXISTS responses (
  scope TEXT NOT NULL, key TEXT NOT NULL, body TEXT NOT NULL, saved INTEGER NOT NULL,
  PRIMARY KEY (scope, key)
);
CREATE TABLE IF NOT EXISTS operations (
  id TEXT PRIMARY KEY, scope TEXT NOT NULL, payload TEXT NOT NULL, label TEXT NOT NULL, total INTEGER NOT NULL,
  created INTEGER NOT NULL, status TEXT NOT NULL, error TEXT, invoice TEXT
);
CREATE INDEX IF NOT EXISTS operations_scope ON operations (scope, created);
CREATE INDEX IF NOT EXISTS operations_open ON operations (scope, status) WHERE status NOT IN ('done', 'cancelled');

CREATE TABLE IF NOT EXISTS snapshots (
  scope TEXT NOT NULL, id TEXT NOT NULL, manifest TEXT, state TEXT NOT NULL, error TEXT,
  stale INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (scope, id)
);
CREATE TABLE IF NOT EXISTS snapshot_records (
  scope TEXT NOT NULL, generation TEXT NOT NULL, dataset TEXT NOT NULL, position INTEGER NOT NULL,
  record_id INTEGER NOT NULL, body TEXT NOT NULL,
  PRIMARY KEY (scope, generation, dataset, position)
);
CREATE INDEX IF NOT EXISTS snapshot_records_id ON snapshot_records (scope, generation, dataset, record_id);

CREATE TABLE IF NOT EXISTS stock_requests (
  id TEXT PRIMARY KEY, scope TEXT NOT NULL, kind TEXT NOT NULL, payload TEXT NOT NULL, state TEXT NOT NULL, error TEXT
);
CREATE TABLE IF NOT EXISTS device_stock (
  id TEXT PRIMARY KEY, scope TEXT NOT NULL, grant_id TEXT NOT NULL, product_id INTEGER NOT NULL, name TEXT NOT NULL,
  color TEXT NOT NULL, quantity INTEGER NOT NULL, used INTEGER NOT NULL DEFAULT 0,
  returned INTEGER NOT NULL DEFAULT 0, frozen INTEGER NOT NULL DEFAULT 0
);
CREATE INDEX IF NOT EXISTS device_stock_scope ON device_stock (scope, product_id, color);
CREATE TABLE IF NOT EXISTS operation_reservations (
  operation_id TEXT PRIMARY KEY, parts TEXT NOT NULL, receipt TEXT NOT NULL
);

CREATE TABLE IF NOT EXISTS hr_snapshots (
  scope TEXT PRIMARY KEY, body TEXT NOT NULL, saved INTEGER NOT NULL, stale INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE IF NOT EXISTS customer_commands (
  scope TEXT NOT NULL, key TEXT NOT NULL, path TEXT NOT NULL, target TEXT NOT NULL, payload TEXT NOT NULL,
  fingerprint TEXT NOT NULL, created INTEGER NOT NULL, state TEXT NOT NULL,
  PRIMARY KEY (scope, key)
);
CREATE INDEX IF NOT EXISTS customer_commands_target ON customer_commands (scope, target);

CREATE TABLE IF NOT EXISTS audit_records (
  scope TEXT NOT NULL, session_id INTEGER NOT NULL, line_id INTEGER NOT NULL, body TEXT NOT NULL, ticket TEXT NOT NULL,
  version INTEGER NOT NULL, issued TEXT NOT NULL, permissions TEXT NOT NULL,
  PRIMARY KEY (scope, session_id, line_id)
);
CREATE TABLE IF NOT EXISTS audit_sessions (
  scope TEXT NOT NULL, id INTEGER NOT NULL, body TEXT NOT NULL, permissions TEXT NOT NULL,
  PRIMARY KEY (scope, id)
);
CREATE TABLE IF NOT EXISTS audit_commands (
  scope TEXT NOT NULL, key TEXT NOT NULL, path TEXT NOT NULL, target TEXT NOT NULL, session_id INTEGER,
  line_id INTEGER, action TEXT NOT NULL, payload TEXT NOT NULL, fingerprint TEXT NOT NULL, created INTEGER NOT NULL,
  state TEXT NOT NULL, error TEXT, reply TEXT,
  PRIMARY KEY (scope, key)
);
CREATE INDEX IF NOT EXISTS audit_commands_target ON audit_commands (scope, target);
CREATE TABLE IF NOT EXISTS audit_local_history (
  id INTEGER PRIMARY KEY AUTOINCREMENT, scope TEXT NOT NULL, session_id INTEGER NOT NULL, line_id INTEGER,
  action TEXT NOT NULL, created INTEGER NOT NULL, detail TEXT NOT NULL
);
`
