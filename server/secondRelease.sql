PRAGMA foreign_keys=OFF;
BEGIN TRANSACTION;
CREATE TABLE workspace (id integer primary key autoincrement, business text, tax text);
INSERT INTO workspace VALUES(1,'{"name":"Roy & Sons"}',NULL);
INSERT INTO workspace VALUES(2,NULL,NULL);
CREATE TABLE user (
    id integer primary key autoincrement, workspace integer not null references workspace, guest text unique,
    name text unique collate nocase, email text unique collate nocase, password text, provider text,
    settings text not null default '{}', location text, createdOn text not null);
INSERT INTO user VALUES(1,1,NULL,'ann','ann@example.com','1024:A8v6Dq8Vy3vzFxxw2O18Vw==:y5Si+ApZJJ1TMUPwNRhGwU7yRsBnuR1NdpZTrndZZyQ=',NULL,'{}',NULL,'2026-12-25T19:40:35.689Z');
INSERT INTO user VALUES(2,1,NULL,'kim','kim@example.com','1024:ZlLgru5AR9JixcQKnM6VPw==:1aoeMg1ht9RNY2/AwkPD89tG+G5FUjIAjnFNksEjKoM=',NULL,'{}',NULL,'2026-12-25T19:40:35.722Z');
CREATE TABLE colleague (
    id integer primary key autoincrement, workspace integer not null references workspace, user integer references user,
    role integer not null, profile text not null default '{}', data text not null default '{}',
    suspended integer not null default 0, deleted integer not null default 0,
    invitation text unique, invitedUntil integer, invitedBy integer references user, unique (workspace, user));
INSERT INTO colleague VALUES(1,1,1,1,'{}','{}',0,0,NULL,NULL,NULL);
INSERT INTO colleague VALUES(2,2,2,1,'{}','{}',0,0,NULL,NULL,NULL);
INSERT INTO colleague VALUES(3,1,2,0,'{"photos":1,"clients":1,"estimates":1,"invoices":1,"items":1,"agenda":1,"jobs":1,"projects":1,"timesheet":1,"mileages":1,"expenses":1,"incomes":1,"reports":1,"requests":1,"rfps":1,"forms":1,"accounts":0}','{}',0,0,NULL,NULL,NULL);
CREATE TABLE team (
    id integer primary key autoincrement, workspace integer not null references workspace, name text, color text,
    isVisible integer not null default 1, project integer);
INSERT INTO team VALUES(1,1,'Roofers',NULL,1,NULL);
CREATE TABLE teammate (
    team integer not null references team on delete cascade, user integer not null references user, primary key (team, user)) without rowid;
INSERT INTO teammate VALUES(1,2);
CREATE TABLE token (
    hash text primary key, user integer not null references user, purpose text not null, expiresOn integer not null, refresh text);
CREATE TABLE answered (key text primary key, answer text, createdOn integer not null);
CREATE TABLE IF NOT EXISTS "client" (
      id integer primary key autoincrement, workspace integer not null references workspace, user integer not null references user,
      found text not null default '', share text unique, data text not null, "status" generated always as (data ->> 'status') virtual, "statusModifiedOn" generated always as (data ->> 'statusModifiedOn') virtual, "typeId" generated always as (data ->> 'typeId') virtual, "parentClientId" generated always as (data ->> 'parentClientId') virtual, "isFrozen" generated always as (data ->> 'isFrozen') virtual, "postedOn" generated always as (data ->> 'postedOn') virtual, "draftOn" generated always as (data ->> 'draftOn') virtual);
INSERT INTO client VALUES(1,1,1,'nora feld',NULL,'{"name":"Nora Feld","deleted":false}');
CREATE TABLE searched (name text primary key, fields text not null);
INSERT INTO searched VALUES('client','name,email,addressLine1,addressLine2,city,state,zipCode,country,tel1,tel2,tel3');
INSERT INTO searched VALUES('project','name,customType');
INSERT INTO searched VALUES('item','label,description');
INSERT INTO searched VALUES('transactionaccounts','name');
INSERT INTO searched VALUES('expense','name,description');
INSERT INTO searched VALUES('comment','');
INSERT INTO searched VALUES('agenda','');
INSERT INTO searched VALUES('portfolio','');
INSERT INTO searched VALUES('favourite','');
INSERT INTO searched VALUES('channel','');
INSERT INTO searched VALUES('contract','name');
INSERT INTO searched VALUES('worklog','');
INSERT INTO searched VALUES('expensecategories','name');
INSERT INTO searched VALUES('mileage','name,description');
CREATE TABLE shoppingitem (
    id integer primary key autoincrement, project integer not null references project on delete cascade, position integer not null, data text not null);
INSERT INTO shoppingitem VALUES(1,1,0,'{"customName":"Boards","customQuantity":4,"customPrice":12}');
CREATE TABLE total (
    project integer primary key references project on delete cascade, estimatedCost real not null, estimatedCostWithTax real not null,
    details text);
INSERT INTO total VALUES(1,48.0,48.0,'{"markupAmount":0,"discountAmount":0,"taxes":{}}');
CREATE TABLE event (
    id integer primary key autoincrement, workspace integer not null references workspace, project integer references project,
    createdOn text not null, eventType integer not null, value text);
INSERT INTO event VALUES(1,1,1,'2026-12-25T19:40:35.755Z',1036,'ann');
INSERT INTO event VALUES(2,1,1,'2026-12-25T19:40:35.793Z',1026,'Roofers');
CREATE TABLE IF NOT EXISTS "project" (
      id integer primary key autoincrement, workspace integer not null references workspace, user integer not null references user,
      found text not null default '', share text unique, data text not null, "typeId" generated always as (data ->> 'typeId') virtual, "status" generated always as (data ->> 'status') virtual, "isTemplate" generated always as (data ->> 'isTemplate') virtual, "replacedBy" generated always as (data ->> 'replacedBy') virtual, "parentProjectId" generated always as (data ->> 'parentProjectId') virtual, "clientId" generated always as (data ->> 'clientId') virtual, "dueOn" generated always as (data ->> 'dueOn') virtual, "name" generated always as (data ->> 'name') virtual, "assignee" generated always as (data ->> 'assignee') virtual, "assigneeGroupId" generated always as (data ->> 'assigneeGroupId') virtual);
INSERT INTO project VALUES(1,1,1,'deck',NULL,'{"name":"Deck","clientId":1,"propertyId":null,"parentProjectId":null,"agendaId":null,"assigneeGroupId":1,"assignee":null,"typeId":2,"isInvoice":false,"isOrder":false,"isTask":true,"status":0,"issueDate":"2026-12-25T19:40:35.751Z","createdOn":"2026-12-25T19:40:35.751Z","appVersion":1.702,"signContractor":null,"signClient":null,"isFrozen":false,"isDeleted":false,"statusModifiedOn":"2026-12-25T19:40:35.753Z","frozenClientId":null,"dueOn":null}');
CREATE TABLE file (id integer primary key autoincrement, guest integer, size integer not null default 0);
CREATE TABLE upload (
    number integer primary key autoincrement, id integer not null unique,
    workspace integer not null references workspace, user integer not null references user,
    kind text not null, type text not null, record integer, ref integer, file integer references file, fileName text, ext text, comment text,
    rotation integer not null default 0, inFeed integer not null default 0,
    createdOn text not null, takenOn text, latitude real, longitude real, uploadKey text);
CREATE TABLE uploadgroup (
    id integer primary key, workspace integer not null references workspace, user integer not null references user, clientId integer);
CREATE TABLE drawing (
    id integer primary key, upload integer not null unique references upload (id) on delete cascade, type text not null, data text not null);
CREATE TABLE payment (
    id integer primary key autoincrement, workspace integer not null references workspace, user integer not null references user,
    project integer references project, type text not null, charged integer not null, fee integer not null, tip integer not null,
    paidOn text not null, approved integer not null, secret text unique, code text, name text, description text,
    named integer references project, validated integer not null default 1, account integer, category integer, client integer);
CREATE TABLE IF NOT EXISTS "item" (
      id integer primary key autoincrement, workspace integer not null references workspace, user integer not null references user,
      found text not null default '', share text unique, data text not null, "accessRight" generated always as (data ->> 'accessRight') virtual, "typeId" generated always as (data ->> 'typeId') virtual, "productId" generated always as (data ->> 'productId') virtual, "attributeGroupId" generated always as (data ->> 'attributeGroupId') virtual, "projectId" generated always as (data ->> 'projectId') virtual);
CREATE TABLE IF NOT EXISTS "transactionaccounts" (
      id integer primary key autoincrement, workspace integer not null references workspace, user integer not null references user,
      found text not null default '', share text unique, data text not null, "disabled" generated always as (data ->> 'disabled') virtual);
CREATE TABLE IF NOT EXISTS "expense" (
      id integer primary key autoincrement, workspace integer not null references workspace, user integer not null references user,
      found text not null default '', share text unique, data text not null, "date" generated always as (data ->> 'date') virtual, "value" generated always as (data ->> 'value') virtual, "validated" generated always as (data ->> 'validated') virtual, "paymentType" generated always as (data ->> 'paymentType') virtual, "accountId" generated always as (data ->> 'accountId') virtual, "expenseCategoryId" generated always as (data ->> 'expenseCategoryId') virtual, "projectId" generated always as (data ->> 'projectId') virtual, "clientId" generated always as (data ->> 'clientId') virtual, "invoiceId" generated always as (data ->> 'invoiceId') virtual);
CREATE TABLE IF NOT EXISTS "comment" (
      id integer primary key autoincrement, workspace integer not null references workspace, user integer not null references user,
      found text not null default '', share text unique, data text not null, "clientId" generated always as (data ->> 'clientId') virtual, "projectId" generated always as (data ->> 'projectId') virtual);
CREATE TABLE IF NOT EXISTS "agenda" (
      id integer primary key autoincrement, workspace integer not null references workspace, user integer not null references user,
      found text not null default '', share text unique, data text not null, "startDate" generated always as (data ->> 'startDate') virtual, "endDate" generated always as (data ->> 'endDate') virtual, "status" generated always as (data ->> 'status') virtual, "clientId" generated always as (data ->> 'clientId') virtual, "projectId" generated always as (data ->> 'projectId') virtual, "bindToProject" generated always as (data ->> 'bindToProject') virtual, "serieId" generated always as (data ->> 'serieId') virtual, "remindOn" generated always as (data ->> 'remindOn') virtual, "assignee" generated always as (data ->> 'assignee') virtual, "assigneeGroupId" generated always as (data ->> 'assigneeGroupId') virtual);
CREATE TABLE ownaddress (
  user integer primary key references user, email text not null collate nocase);
CREATE TABLE leaving (
  user integer primary key references user, since text not null);
CREATE TABLE offeredservice (
    workspace integer not null references workspace, service integer not null, primary key (workspace, service));
CREATE TABLE banner (
    id integer primary key, workspace integer not null unique references workspace on delete cascade,
    isListed integer not null, found text not null, latitude real, longitude real);
CREATE TABLE notification (
    workspace integer not null references workspace, user integer not null references user, settings text not null,
    primary key (workspace, user)) without rowid;
CREATE TABLE IF NOT EXISTS "portfolio" (
      id integer primary key autoincrement, workspace integer not null references workspace, user integer not null references user,
      found text not null default '', share text unique, data text not null);
CREATE TABLE IF NOT EXISTS "favourite" (
      id integer primary key autoincrement, workspace integer not null references workspace, user integer not null references user,
      found text not null default '', share text unique, data text not null, "position" generated always as (data ->> 'position') virtual, "bannerId" generated always as (data ->> 'bannerId') virtual);
CREATE TABLE opened (
    user integer not null references user, focusType text not null, id text not null, date text, primary key (user, focusType, id));
CREATE TABLE vote (
    project integer not null references project on delete cascade, user integer not null references user on delete cascade,
    vote integer not null, primary key (project, user)) without rowid;
CREATE TABLE landing (user integer, landing text, trade text, url text, createdOn text not null);
CREATE TABLE phone (token text primary key, user integer not null references user);
CREATE TABLE mailing (
    id text primary key, workspace integer not null references workspace, email text not null collate nocase, refused integer not null default 0);
CREATE TABLE message (
    id integer primary key autoincrement, user integer not null references user, receiver integer references user,
    channel integer, client integer, fromClient integer not null default 0, msg text, uploadGroup integer, createdOn text not null,
    readOn text, errorMsg text, errorReadOn text, eventType integer, event text);
CREATE TABLE IF NOT EXISTS "channel" (
      id integer primary key autoincrement, workspace integer not null references workspace, user integer not null references user,
      found text not null default '', share text unique, data text not null, "clientId" generated always as (data ->> 'clientId') virtual, "projectId" generated always as (data ->> 'projectId') virtual);
CREATE TABLE listener (
    user integer not null references user, channel integer not null references channel, seen integer not null default 0,
    primary key (user, channel));
CREATE TABLE templateuse (project integer primary key references project on delete cascade, uses integer not null);
CREATE TABLE reused (project integer primary key references project on delete cascade, usedOn text not null);
CREATE TABLE IF NOT EXISTS "contract" (
      id integer primary key autoincrement, workspace integer not null references workspace, user integer not null references user,
      found text not null default '', share text unique, data text not null, "def" generated always as (data ->> 'def') virtual);
CREATE TABLE schedulerow (id integer primary key autoincrement);
CREATE TABLE bidrequest (
    project integer primary key references project on delete cascade, autoBid integer not null default 0, limitDays integer, closesOn text);
CREATE TABLE bidrecipient (
    id integer primary key autoincrement, request integer not null references project on delete cascade,
    email text collate nocase, business integer references workspace, notifiedOn text,
    lead integer unique references project on delete set null, waits integer not null default 0);
CREATE TABLE joborder (job integer primary key references project on delete cascade, position integer not null);
CREATE TABLE openhour (
    id integer primary key autoincrement, workspace integer not null references workspace, weekday integer not null,
    opens text not null, closes text not null, active integer not null);
CREATE TABLE closure (
    id integer primary key autoincrement, workspace integer not null references workspace, user integer references user,
    opens text not null, closes text not null, active integer not null);
CREATE TABLE schedule (
    share text primary key, workspace integer not null references workspace, user integer not null references user,
    client integer not null, agenda integer, booked integer not null default 0);
CREATE TABLE labor (workspace integer primary key references workspace, rate real not null);
CREATE TABLE IF NOT EXISTS "worklog" (
      id integer primary key autoincrement, workspace integer not null references workspace, user integer not null references user,
      found text not null default '', share text unique, data text not null, "startDate" generated always as (data ->> 'startDate') virtual, "endDate" generated always as (data ->> 'endDate') virtual, "clientId" generated always as (data ->> 'clientId') virtual, "projectId" generated always as (data ->> 'projectId') virtual, "invoiceId" generated always as (data ->> 'invoiceId') virtual);
INSERT INTO worklog VALUES(1,1,1,'',NULL,'{"startDate":"2026-12-01T08:00:00.000Z","durationSec":3600,"projectId":1,"rate":null,"endDate":"2026-12-01T09:00:00.000Z","lastPauseDate":null}');
CREATE TABLE IF NOT EXISTS "expensecategories" (
      id integer primary key autoincrement, workspace integer not null references workspace, user integer not null references user,
      found text not null default '', share text unique, data text not null);
CREATE TABLE bank (workspace integer primary key references workspace, key text not null, syncedOn text);
CREATE TABLE fromBank (
    workspace integer not null references workspace, id text not null, account integer, primary key (workspace, id)) without rowid;
CREATE TABLE device (id integer primary key, user integer not null references user, name text not null, unique (user, name));
CREATE TABLE position (
    device integer not null references device, time integer not null, latitude real not null, longitude real not null,
    primary key (device, time)) without rowid;
CREATE TABLE movement (
    id integer primary key autoincrement, workspace integer not null references workspace, user integer not null references user,
    device integer not null references device, kind integer not null, startOn integer not null, endOn integer not null,
    latitude real not null, longitude real not null, fromLatitude real, fromLongitude real, miles real not null default 0,
    typeId integer not null default 0, mileage integer, state text);
CREATE TABLE IF NOT EXISTS "mileage" (
      id integer primary key autoincrement, workspace integer not null references workspace, user integer not null references user,
      found text not null default '', share text unique, data text not null, "date" generated always as (data ->> 'date') virtual, "distance" generated always as (data ->> 'distance') virtual, "distanceUnit" generated always as (data ->> 'distanceUnit') virtual, "rate" generated always as (data ->> 'rate') virtual, "projectId" generated always as (data ->> 'projectId') virtual, "clientId" generated always as (data ->> 'clientId') virtual, "invoiceId" generated always as (data ->> 'invoiceId') virtual);
CREATE TABLE importlayout (
    upload integer primary key references upload (id) on delete cascade, layout text not null) without rowid;
CREATE TABLE imported (
    kind text not null, record integer not null, workspace integer not null references workspace, user integer not null references user,
    uniqueId text, line text, fields text not null, run integer, before text, primary key (record, kind));
CREATE TABLE importrun (id integer primary key autoincrement);
CREATE INDEX colleague_user on colleague (user);
CREATE VIEW member as
    select id, workspace, user, role, profile, data from colleague where user is not null and not suspended and not deleted;
CREATE INDEX teammate_user on teammate (user);
CREATE INDEX token_expires on token (expiresOn);
CREATE INDEX token_refresh on token (refresh);
CREATE INDEX answered_on on answered (createdOn);
CREATE INDEX "client_list" on "client" (workspace, found, user, "status", "statusModifiedOn", "typeId", "parentClientId", "isFrozen", "postedOn", "draftOn");
CREATE INDEX client_posted on client (workspace, postedOn) where postedOn is not null;
CREATE INDEX shoppingitem_project on shoppingitem (project, position);
CREATE INDEX event_project on event (project);
CREATE INDEX event_type on event (workspace, eventType);
CREATE INDEX event_value on event (value, eventType);
CREATE INDEX "project_newest" on "project" (workspace, id, found, user, "typeId", "status", "isTemplate", "replacedBy", "parentProjectId", "clientId", "dueOn", "name", "assignee", "assigneeGroupId");
CREATE INDEX "project_typeId" on "project" (workspace, "typeId", id, found, user, "status", "isTemplate", "replacedBy", "parentProjectId", "clientId", "dueOn", "name", "assignee", "assigneeGroupId");
CREATE INDEX project_client on project (clientId);
CREATE INDEX project_parent on project (parentProjectId);
CREATE INDEX file_guest on file (guest);
CREATE INDEX upload_record on upload (kind, record);
CREATE INDEX upload_list on upload (workspace, number);
CREATE INDEX upload_key on upload (uploadKey);
CREATE INDEX upload_file on upload (file);
CREATE INDEX upload_ref on upload (ref);
CREATE INDEX uploadgroup_workspace on uploadgroup (workspace);
CREATE INDEX payment_named on payment (named) where named is not null;
CREATE INDEX payment_project on payment (project);
CREATE INDEX payment_workspace on payment (workspace);
CREATE INDEX payment_open on payment (paidOn) where not approved;
CREATE INDEX "item_list" on "item" (workspace, found, user, "accessRight", "typeId", "productId", "attributeGroupId", "projectId");
CREATE INDEX item_public on item (accessRight, found, workspace, typeId, productId, attributeGroupId, projectId);
CREATE INDEX item_form on item (projectId);
CREATE INDEX "transactionaccounts_list" on "transactionaccounts" (workspace, found, user, "disabled");
CREATE INDEX "expense_list" on "expense" (workspace, found, user, "date", "value", "validated", "paymentType", "accountId", "expenseCategoryId", "projectId", "clientId", "invoiceId");
CREATE INDEX "expense_date" on "expense" (workspace, "date", id, found, user, "value", "validated", "paymentType", "accountId", "expenseCategoryId", "projectId", "clientId", "invoiceId");
CREATE INDEX "comment_list" on "comment" (workspace, found, user, "clientId", "projectId");
CREATE INDEX "agenda_list" on "agenda" (workspace, found, user, "startDate", "endDate", "status", "clientId", "projectId", "bindToProject", "serieId", "remindOn", "assignee", "assigneeGroupId");
CREATE INDEX banner_listed on banner (found, id, workspace, latitude, longitude) where isListed;
CREATE INDEX "portfolio_list" on "portfolio" (workspace, found, user);
CREATE INDEX "favourite_list" on "favourite" (workspace, found, user, "position", "bannerId");
CREATE INDEX favourite_user on favourite (user);
CREATE INDEX vote_user on vote (user);
CREATE INDEX project_asked on project (id, found) where typeId = 10 and status <> 9;
CREATE INDEX comment_project on comment (projectId);
CREATE INDEX mailing_email on mailing (workspace, email);
CREATE INDEX message_user on message (user, receiver);
CREATE INDEX message_receiver on message (receiver, user) where receiver is not null;
CREATE INDEX message_channel on message (channel) where channel is not null;
CREATE INDEX message_client on message (client) where client is not null;
CREATE INDEX message_failed on message (client) where errorMsg is not null and errorReadOn is null;
CREATE INDEX "channel_list" on "channel" (workspace, found, user, "clientId", "projectId");
CREATE VIEW listening as select listener.user, listener.channel, seen, channel.workspace
    from listener join channel on channel.id = listener.channel join member on member.user = listener.user and member.workspace = channel.workspace;
CREATE INDEX project_issued on project (workspace, data ->> 'issueDate') where typeId = 1;
CREATE INDEX project_due on project (workspace, dueOn) where status in (1, 13, 24, 25) and replacedBy is null;
CREATE INDEX project_template on project (workspace, id) where isTemplate;
CREATE INDEX project_urgent on project (workspace, id) where status in (14, 2, 6, 11, 10, 26, 19);
CREATE INDEX "contract_list" on "contract" (workspace, found, user, "def");
CREATE INDEX shoppingitem_item on shoppingitem (data ->> 'productMappingId');
CREATE INDEX project_scheduled on project (workspace) where data ->> 'paymentSchedule' is not null;
CREATE INDEX bidrecipient_request on bidrecipient (request);
CREATE INDEX bidrecipient_waits on bidrecipient (lead) where waits;
CREATE INDEX project_lead on project (status) where typeId = 50;
CREATE INDEX openhour_workspace on openhour (workspace);
CREATE INDEX closure_workspace on closure (workspace, closes);
CREATE INDEX user_calendar on user (settings ->> 'iCalendarShareId') where settings ->> 'iCalendarShareId' is not null;
CREATE INDEX "worklog_list" on "worklog" (workspace, found, user, "startDate", "endDate", "clientId", "projectId", "invoiceId");
CREATE INDEX worklog_project on worklog (projectId) where projectId is not null;
CREATE INDEX worklog_invoice on worklog (invoiceId) where invoiceId is not null;
CREATE INDEX "expensecategories_list" on "expensecategories" (workspace, found, user);
CREATE INDEX expense_project on expense (projectId) where projectId is not null;
CREATE INDEX expense_invoice on expense (invoiceId) where invoiceId is not null;
CREATE INDEX movement_user on movement (user, startOn);
CREATE INDEX movement_mileage on movement (mileage) where mileage is not null;
CREATE INDEX "mileage_list" on "mileage" (workspace, found, user, "date", "distance", "distanceUnit", "rate", "projectId", "clientId", "invoiceId");
CREATE INDEX "mileage_date" on "mileage" (workspace, "date", id, found, user, "distance", "distanceUnit", "rate", "projectId", "clientId", "invoiceId");
CREATE INDEX mileage_project on mileage (projectId) where projectId is not null;
CREATE INDEX mileage_invoice on mileage (invoiceId) where invoiceId is not null;
CREATE INDEX client_parent on client (parentClientId) where parentClientId is not null;
CREATE INDEX comment_client on comment (clientId) where clientId is not null;
CREATE INDEX imported_id on imported (workspace, kind, uniqueId) where uniqueId is not null;
CREATE INDEX imported_line on imported (workspace, kind, line);
CREATE INDEX imported_run on imported (run);
COMMIT;
PRAGMA user_version=7;
