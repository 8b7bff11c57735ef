-- The company server of Quarlo ERP.
--
-- Run this file once in your own project (Supabase → SQL Editor), and again after each update of the program: it keeps
-- everything that is stored. The program talks to the functions named ql_… and to nothing else; the tables behind them
-- can't be reached through the project's address.
--
-- What the project has to offer for webhooks, and who may see all companies of this server, stands at the end.

create schema if not exists extensions;
create extension if not exists pgcrypto with schema extensions;
create schema if not exists ql;

-- Tables -------------------------------------------------------------------------------------------------------------

create table if not exists ql.companies (
  id text primary key,
  name text not null,
  secret text not null,
  -- The number of the latest change: each change of a record takes the next one.
  seq bigint not null default 0,
  created timestamptz not null default now(),
  last timestamptz not null default now(),
  suspended boolean not null default false,
  note text not null default ''
);

create table if not exists ql.users (
  company text not null references ql.companies on delete cascade,
  uid text not null,
  name text not null,
  role text not null,
  -- None until somebody chooses one.
  pw text,
  off boolean not null default false,
  -- Asked for an account, and waits for an Admin.
  pending boolean not null default false,
  profile jsonb not null default '{}',
  -- What he may read and write, list by list. The program works it out; Admins may do everything.
  can jsonb not null default '{}',
  -- The key that his phone makes codes with, which can't be hashed, and the last period that one was used of.
  mfa bytea,
  mfa_new bytea,
  mfa_used bigint not null default 0,
  recovery text[] not null default '{}',
  made bigint generated always as identity,
  primary key (company, uid)
);
create unique index if not exists users_by_name on ql.users (company, lower(name));

create table if not exists ql.sessions (
  hash bytea primary key,
  company text not null,
  uid text not null,
  made timestamptz not null default now(),
  used timestamptz not null default now(),
  foreign key (company, uid) references ql.users on delete cascade
);

-- Wrong passwords, codes and secrets, by what they were tried on.
create table if not exists ql.wrong (
  key text not null,
  at timestamptz not null default now(),
  -- The right one came after it.
  over boolean not null default false
);
create index if not exists wrong_by_key on ql.wrong (key, at);

create table if not exists ql.records (
  company text not null references ql.companies on delete cascade,
  c text not null,
  id text not null,
  -- None once the record is deleted.
  v jsonb,
  ver int not null,
  seq bigint not null,
  -- Where it stands in its list: the number of its first version.
  ord bigint not null,
  author text not null,
  uid text not null,
  primary key (company, c, id)
);
create unique index if not exists records_by_seq on ql.records (company, seq);

-- Pages for customers ("C") and suppliers ("S"). `pid` names the firm, too: "co1:cu5". The link's own text is known to
-- nobody but its owner.
create table if not exists ql.party_links (
  company text not null references ql.companies on delete cascade,
  kind text not null,
  pid text not null,
  hash text not null unique,
  snap jsonb not null,
  expires timestamptz,
  primary key (company, kind, pid)
);

create table if not exists ql.party_messages (
  id bigint generated always as identity primary key,
  company text not null references ql.companies on delete cascade,
  kind text not null,
  pid text not null,
  what text not null,
  body jsonb not null,
  at timestamptz not null default now(),
  -- When a computer last took it, without saying yet that it has it.
  given timestamptz
);
create index if not exists party_messages_by_company on ql.party_messages (company);

create table if not exists ql.api_keys (
  id bigint generated always as identity primary key,
  company text not null references ql.companies on delete cascade,
  cid text not null,
  name text not null,
  scopes jsonb not null,
  hash text not null unique,
  prefix text not null,
  last_used timestamptz,
  revoked boolean not null default false,
  unique (company, prefix)
);

create table if not exists ql.api_log (
  id bigint generated always as identity primary key,
  company text not null references ql.companies on delete cascade,
  prefix text not null,
  scope text not null,
  at timestamptz not null default now()
);
create index if not exists api_log_by_key on ql.api_log (company, prefix, at);

create table if not exists ql.hooks (
  company text not null references ql.companies on delete cascade,
  id text not null,
  cid text not null,
  url text not null,
  events jsonb not null,
  secret text not null,
  active boolean not null default true,
  -- The last change that arrived, and the one up to which a delivery is under way.
  sent bigint not null,
  upto bigint,
  request bigint,
  tried timestamptz,
  last_status int,
  fails int not null default 0,
  primary key (company, id)
);

create table if not exists ql.grants (
  id bigint generated always as identity primary key,
  company text not null references ql.companies on delete cascade,
  created timestamptz not null default now(),
  by text not null,
  reason text not null,
  expires timestamptz not null,
  reads int not null default 0
);
create index if not exists grants_by_company on ql.grants (company);

-- Those who look after the whole server.
create table if not exists ql.operators (
  name text primary key,
  pw text not null,
  mfa bytea not null,
  mfa_used bigint not null default 0,
  off boolean not null default false
);

create table if not exists ql.operator_sessions (
  hash bytea primary key,
  name text not null references ql.operators on delete cascade,
  until timestamptz not null default now() + interval '30 minutes'
);

create table if not exists ql.operator_log (
  id bigint generated always as identity primary key,
  at timestamptz not null default now(),
  who text not null,
  what text not null,
  company text not null,
  detail jsonb not null
);

create table if not exists ql.platform (
  only_one boolean primary key default true check (only_one),
  maintenance boolean not null default false,
  message text not null default '',
  at timestamptz not null default now()
);
insert into ql.platform default values on conflict do nothing;

-- Functions are made anew, so that none of an older version stays beside them. Ours work in this schema; others of the
-- project may have such names, too.
do $$
declare name text;
begin
  for name in
    select oid::regprocedure from pg_proc
    where pronamespace = 'ql'::regnamespace
      or (pronamespace = 'public'::regnamespace and proconfig @> array['search_path=ql, extensions, pg_temp'])
  loop
    execute format('drop function if exists %s cascade', name);
  end loop;
end $$;

-- Passwords, codes and tokens ----------------------------------------------------------------------------------------

-- Stops whoever sends more than anybody would type.
create or replace function ql.demand_text(value text, fewest int, most int, what text)
returns void language plpgsql as $$
begin
  if value is null or length(value) not between fewest and most then
    raise exception '% must have % to % characters', what, fewest, most;
  end if;
end $$;

-- Refuses to go on after five wrong tries within a quarter of an hour. Each try waits for the one before it.
create or replace function ql.demand_tries(p_key text) returns void language plpgsql
set search_path = ql, extensions, pg_temp as $$
begin
  perform pg_advisory_xact_lock(hashtextextended(p_key, 0));
  if (select count(*) from wrong where key = p_key and not over and at > now() - interval '15 minutes') >= 5 then
    raise exception 'Too many wrong tries – wait 15 minutes and try again';
  end if;
end $$;

-- What wrong tries on a user's password and codes are counted under.
create or replace function ql.key_of(company text, name text) returns text language sql immutable as
$$ select format('user %L %L', left(company, 80), left(lower(trim(name)), 60)) $$;

-- Notes a wrong try. It has to be answered, not raised, or the note would be undone with it.
create or replace function ql.wrong_try(p_key text, p_message text) returns jsonb language plpgsql
set search_path = ql, extensions, pg_temp as $$
begin
  delete from wrong where at < now() - interval '1 day';
  insert into wrong (key) values (p_key);
  return jsonb_build_object('error', p_message);
end $$;

create or replace function ql.right_try(p_key text) returns void language sql
set search_path = ql, extensions, pg_temp as $$ update wrong set over = true where key = p_key and not over $$;

create or replace function ql.new_pw(password text) returns text language plpgsql
set search_path = ql, extensions, pg_temp as $$
begin
  perform ql.demand_text(password, 8, 200, 'The password');
  return crypt(password, gen_salt('bf', 10));
end $$;

-- Takes as long where there is nothing to compare with, so that nobody learns who has an account.
create or replace function ql.fits(password text, hash text) returns boolean language sql
set search_path = ql, extensions, pg_temp as $$
  select (crypt(left(password, 200), coalesce(hash, '$2a$10$abcdefghijklmnopqrstuuYs9o9hIyyPTWmSPa5KfUBqFKvTHMKGS'))
    = hash) is true
$$;

create or replace function ql.hash(token text) returns bytea language sql immutable as
$$ select sha256(convert_to(token, 'UTF8')) $$;

create or replace function ql.new_token() returns text language sql
set search_path = ql, extensions, pg_temp as $$ select encode(gen_random_bytes(32), 'hex') $$;

-- The code that an authenticator app shows in a period of 30 seconds.
create or replace function ql.totp(key bytea, period bigint) returns text language plpgsql immutable
set search_path = ql, extensions, pg_temp as $$
declare
  h bytea := hmac(int8send(period), key, 'sha1');
  o int := get_byte(h, 19) & 15;
  n int := ((get_byte(h, o) & 127) << 24) | (get_byte(h, o + 1) << 16) | (get_byte(h, o + 2) << 8) | get_byte(h, o + 3);
begin
  return lpad((n % 1000000)::text, 6, '0');
end $$;

-- The period in which a code is good: now, or one before or after it, for clocks that differ. Each is good once.
create or replace function ql.period_of(key bytea, code text, used bigint) returns bigint language sql stable
set search_path = ql, extensions, pg_temp as $$
  select max(p)
  from floor(extract(epoch from clock_timestamp()) / 30) now, generate_series(now::bigint - 1, now::bigint + 1) p
  where p > used and ql.totp(key, p) = regexp_replace(code, '\s', '', 'g')
$$;

create or replace function ql.base32(key bytea) returns text language sql immutable as $$
  select string_agg(substr('ABCDEFGHIJKLMNOPQRSTUVWXYZ234567', bits::bit(5)::int + 1, 1), '' order by n)
  from (
    select n, substr(string_agg(get_byte(key, b)::bit(8)::text, '' order by b), n * 5 + 1, 5) as bits
    from generate_series(0, length(key) - 1) b, generate_series(0, length(key) * 8 / 5 - 1) n group by n
  ) parts
$$;

create or replace function ql.uri(name text, key bytea) returns text language sql immutable as $$
  select 'otpauth://totp/Quarlo%20ERP:' || string_agg(
    case when letter ~ '[A-Za-z0-9]' then letter
    else regexp_replace(upper(encode(convert_to(letter, 'UTF8'), 'hex')), '(..)', '%\1', 'g') end, '' order by n
  ) || '?secret=' || ql.base32(key) || '&issuer=Quarlo%20ERP'
  from regexp_split_to_table(name, '') with ordinality letters(letter, n)
$$;

-- Takes a user's code: one of the app's, or a recovery code, which is gone then.
create or replace function ql.take_code(who ql.users, code text) returns boolean language plpgsql
set search_path = ql, extensions, pg_temp as $$
declare
  period bigint := ql.period_of(who.mfa, code, who.mfa_used);
  hash text;
begin
  if period is not null then
    update users set mfa_used = period where company = who.company and uid = who.uid;
    return true;
  end if;
  -- All codes of a user share their salt.
  hash := crypt(lower(regexp_replace(code, '[^A-Za-z0-9]', '', 'g')), who.recovery[1]);
  if not hash = any (who.recovery) is true then return false; end if;
  update users set recovery = array_remove(recovery, hash) where company = who.company and uid = who.uid;
  return true;
end $$;

-- Signing in ---------------------------------------------------------------------------------------------------------

create or replace function ql.demand_open() returns void language plpgsql
set search_path = ql, extensions, pg_temp as $$
declare now_is platform;
begin
  select * into now_is from platform;
  if now_is.maintenance then
    raise exception '%', coalesce(nullif(now_is.message, ''), 'The company server is being worked on – try later');
  end if;
end $$;

create or replace function ql.new_session(p_company text, p_uid text) returns text language plpgsql
set search_path = ql, extensions, pg_temp as $$
declare token text := ql.new_token();
begin
  delete from sessions where used < now() - interval '12 hours' or made < now() - interval '7 days';
  insert into sessions (hash, company, uid) values (ql.hash(token), p_company, p_uid);
  update companies set last = now() where id = p_company;
  return token;
end $$;

-- The user whose token this is. The program relies on the words of the refusals.
create or replace function ql.signed_in(token text) returns ql.users language plpgsql
set search_path = ql, extensions, pg_temp as $$
declare
  session sessions;
  me users;
begin
  select * into session from sessions
  where hash = ql.hash(token) and used > now() - interval '12 hours' and made > now() - interval '7 days';
  if not found then raise exception 'session expired – sign in again'; end if;
  select * into me from users where company = session.company and uid = session.uid;
  if me.off then raise exception 'user blocked – ask an Admin'; end if;
  -- Not at each call: a change costs the database more than a look.
  if session.used < now() - interval '5 minutes' then
    update sessions set used = now() where hash = session.hash;
  end if;
  return me;
end $$;

create or replace function ql.admin_in(token text) returns ql.users language plpgsql as $$
declare me ql.users := ql.signed_in(token);
begin
  if me.role <> 'Admin' then raise exception 'Only an Admin can do this'; end if;
  return me;
end $$;

-- Tells what a user may read. A computer that got less than that asks for the rest.
create or replace function ql.view_of(who ql.users) returns text language sql immutable as
$$ select case who.role when 'Admin' then '' else coalesce(who.can->'reads', '{}')::text end $$;

-- Makes a company, or gives its Admin a new password: the secret is the last way back.
create or replace function public.ql_setup(
  p_company text, p_secret text, p_name text, p_uid text, p_admin text, p_pw text
) returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare known companies;
begin
  perform ql.demand_open();
  perform ql.demand_text(p_company, 2, 80, 'The company code');
  perform ql.demand_text(p_secret, 12, 200, 'The company secret');
  perform ql.demand_text(p_name, 0, 200, 'The company name');
  perform ql.demand_text(p_uid, 1, 80, 'The user id');
  perform ql.demand_text(trim(p_admin), 1, 60, 'The name');
  perform ql.demand_tries('secret ' || p_company);
  -- The project's key is in every link: nobody fills it with companies.
  if not exists (select from companies where id = p_company)
    and (select count(*) from companies where created > now() - interval '1 day') >= 20 then
    raise exception 'No more companies today – try again tomorrow';
  end if;
  insert into companies (id, name, secret) values (p_company, p_name, crypt(p_secret, gen_salt('bf', 10)))
  on conflict do nothing;
  select * into known from companies where id = p_company for update;
  if not ql.fits(p_secret, known.secret) then
    return ql.wrong_try('secret ' || p_company, 'The company secret is wrong, or this company code is taken');
  end if;
  if known.suspended then raise exception 'This company is suspended – ask your provider'; end if;
  perform ql.right_try('secret ' || p_company);
  perform ql.right_try(ql.key_of(p_company, p_admin));
  delete from sessions where company = p_company and uid = p_uid;
  insert into users (company, uid, name, role, pw) values (p_company, p_uid, trim(p_admin), 'Admin', ql.new_pw(p_pw))
  on conflict (company, uid) do update
  set name = excluded.name, role = 'Admin', pw = excluded.pw, off = false, pending = false, mfa = null, recovery = '{}';
  return jsonb_build_object('token', ql.new_session(p_company, p_uid));
exception when unique_violation then
  raise exception 'This user name is already taken – choose another';
end $$;

create or replace function public.ql_signin(p_company text, p_name text, p_pw text, p_code text default null)
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare
  me users;
  key text := ql.key_of(p_company, p_name);
begin
  perform ql.demand_open();
  perform ql.demand_tries(key);
  select * into me from users where company = p_company and lower(name) = lower(trim(p_name));
  if not ql.fits(p_pw, me.pw) then return ql.wrong_try(key, 'Wrong user name or password'); end if;
  if me.pending then raise exception 'This account waits for an Admin to approve it'; end if;
  if me.off then raise exception 'user blocked – ask an Admin'; end if;
  if (select suspended from companies where id = p_company) then
    raise exception 'This company is suspended – ask your provider';
  end if;
  if me.mfa is not null then
    if coalesce(p_code, '') = '' then return '{"mfa": true}'; end if;
    if not ql.take_code(me, p_code) then return ql.wrong_try(key, 'Wrong two-factor code'); end if;
  end if;
  perform ql.right_try(key);
  return jsonb_build_object(
    'token', ql.new_session(p_company, me.uid), 'uid', me.uid, 'view', ql.view_of(me));
end $$;

create or replace function public.ql_signout(p_token text) returns void language sql security definer
set search_path = ql, extensions, pg_temp as $$ delete from sessions where hash = ql.hash(p_token) $$;

create or replace function public.ql_secret_change(p_token text, p_old text, p_new text)
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare
  me users := ql.admin_in(p_token);
  key text := 'secret ' || me.company;
begin
  perform ql.demand_text(p_new, 12, 200, 'The company secret');
  perform ql.demand_tries(key);
  if not ql.fits(p_old, (select secret from companies where id = me.company)) then
    return ql.wrong_try(key, 'The current secret is wrong');
  end if;
  perform ql.right_try(key);
  update companies set secret = crypt(p_new, gen_salt('bf', 10)) where id = me.company;
  return null;
end $$;

-- Two-factor codes ---------------------------------------------------------------------------------------------------

create or replace function public.ql_mfa_begin(p_token text)
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare
  me users := ql.signed_in(p_token);
  key bytea := gen_random_bytes(20);
begin
  if me.mfa is not null then raise exception 'Two-factor sign-in is already on'; end if;
  update users set mfa_new = key where company = me.company and uid = me.uid;
  return jsonb_build_object('uri', ql.uri(me.name, key), 'secret', ql.base32(key));
end $$;

create or replace function public.ql_mfa_confirm(p_token text, p_code text)
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare
  me users := ql.signed_in(p_token);
  period bigint := ql.period_of(me.mfa_new, p_code, 0);
  salt text := gen_salt('bf', 6);
  codes text[];
begin
  if period is null then raise exception 'Wrong two-factor code'; end if;
  -- 40 bits each, as two groups of four signs.
  select array_agg(lower(regexp_replace(ql.base32(gen_random_bytes(5)), '(....)(....)', '\1-\2')))
  into codes from generate_series(1, 10);
  update users set mfa = mfa_new, mfa_new = null, mfa_used = period,
    recovery = (select array_agg(crypt(replace(code, '-', ''), salt)) from unnest(codes) code)
  where company = me.company and uid = me.uid;
  return jsonb_build_object('codes', codes);
end $$;

create or replace function public.ql_mfa_off(p_token text, p_code text default '', p_uid text default null)
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare
  me users := ql.signed_in(p_token);
  key text := ql.key_of(me.company, me.name);
begin
  if p_uid <> me.uid then
    perform ql.admin_in(p_token);
  else
    perform ql.demand_tries(key);
    if me.mfa is not null and not ql.take_code(me, p_code) then
      return ql.wrong_try(key, 'Wrong two-factor code');
    end if;
  end if;
  update users set mfa = null, recovery = '{}' where company = me.company and uid = coalesce(p_uid, me.uid);
  return null;
end $$;

create or replace function public.ql_mfa_status(p_token text)
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare me users := ql.signed_in(p_token);
begin
  return jsonb_strip_nulls(jsonb_build_object(
    'on', me.mfa is not null, 'codes_left', cardinality(me.recovery),
    'users', case when me.role = 'Admin' then (
      select jsonb_agg(jsonb_build_object('uid', uid, 'name', name, 'on', mfa is not null) order by made)
      from users where company = me.company) end));
end $$;

-- Users --------------------------------------------------------------------------------------------------------------

create or replace function public.ql_signup(p_company text, p_name text, p_pw text, p_note text default '')
returns void language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
begin
  perform ql.demand_open();
  perform ql.demand_text(trim(p_name), 2, 60, 'The name');
  perform from companies where id = p_company and not suspended for update;
  if not found then raise exception 'There is no company with this code'; end if;
  if (select count(*) from users where company = p_company and pending) >= 100 then
    raise exception 'Too many requests are waiting – ask the Admin';
  end if;
  insert into users (company, uid, name, role, pw, off, pending, profile)
  values (p_company, 'u' || encode(gen_random_bytes(8), 'hex'), trim(p_name), 'Viewer', ql.new_pw(p_pw), true, true,
    jsonb_build_object('note', left(p_note, 200), 'asked', now()));
exception when unique_violation then
  raise exception 'This user name is already taken – choose another';
end $$;

create or replace function public.ql_users(p_token text)
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare me users := ql.signed_in(p_token);
begin
  return (
    select jsonb_agg(jsonb_build_object(
      'uid', uid, 'name', name, 'role', role, 'off', off, 'pending', pending, 'needsPw', pw is null,
      'locked', (
        select count(*) >= 5 from wrong
        where key = ql.key_of(me.company, name) and not over and at > now() - interval '15 minutes'),
      'profile', profile) || case me.role when 'Admin' then jsonb_build_object('can', can) else '{}' end order by made)
    from users where company = me.company and (me.role = 'Admin' or not pending));
end $$;

create or replace function ql.demand_admin(p_company text) returns void language plpgsql as $$
begin
  if not exists (select from ql.users where company = p_company and role = 'Admin' and not off and pw is not null) then
    raise exception 'Keep at least one active Admin';
  end if;
end $$;

-- Everybody may choose another password for himself, if he knows the one that he has.
create or replace function ql.own_pw(me ql.users, old text, password text) returns jsonb language plpgsql
set search_path = ql, extensions, pg_temp as $$
declare key text := ql.key_of(me.company, me.name);
begin
  perform ql.demand_tries(key);
  if not ql.fits(old, me.pw) then return ql.wrong_try(key, 'Current password is wrong'); end if;
  update users set pw = ql.new_pw(password) where company = me.company and uid = me.uid;
  return null;
end $$;

create or replace function public.ql_user_save(
  p_token text, p_user jsonb, p_pw text default null, p_old text default null
) returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare
  me users := ql.signed_in(p_token);
  answer jsonb;
  was text;
begin
  if p_old is not null and p_user->>'uid' = me.uid then
    answer := ql.own_pw(me, p_old, p_pw);
  else
    perform ql.admin_in(p_token);
    perform ql.demand_text(p_user->>'uid', 1, 80, 'The user id');
    perform ql.demand_text(trim(p_user->>'name'), 1, 60, 'The name');
    perform ql.demand_text(p_user->>'role', 1, 80, 'The role');
    perform ql.demand_text(p_user::text, 2, 200000, 'The user');
    perform from companies where id = me.company for update;
    select ql.view_of(u) into was from users u where company = me.company and uid = p_user->>'uid';
    insert into users (company, uid, name, role, off, profile, can, pw)
    values (me.company, p_user->>'uid', trim(p_user->>'name'), p_user->>'role',
      coalesce((p_user->>'off')::boolean, false), coalesce(p_user->'profile', '{}'), coalesce(p_user->'can', '{}'),
      case when p_pw <> '' then ql.new_pw(p_pw) end)
    on conflict (company, uid) do update
    set name = excluded.name, role = excluded.role, off = excluded.off, profile = excluded.profile, can = excluded.can,
      pw = coalesce(excluded.pw, users.pw), pending = users.pending and excluded.off;
    perform ql.demand_admin(me.company);
    -- His computers know what they got by what he could read when he signed in.
    delete from sessions s using users u where s.company = me.company and s.uid = p_user->>'uid'
      and u.company = s.company and u.uid = s.uid and ql.view_of(u) <> was;
  end if;
  -- Whoever still works with the old password has to sign in again.
  if p_pw <> '' and answer is null then
    delete from sessions where company = me.company and uid = p_user->>'uid' and hash <> ql.hash(p_token);
  end if;
  return answer;
exception when unique_violation then
  raise exception 'This user name is already taken – choose another';
end $$;

create or replace function public.ql_user_del(p_token text, p_uid text)
returns void language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare me users := ql.admin_in(p_token);
begin
  if p_uid = me.uid then raise exception 'You cannot delete yourself'; end if;
  perform from companies where id = me.company for update;
  delete from users where company = me.company and uid = p_uid;
  perform ql.demand_admin(me.company);
end $$;

-- Who may read what --------------------------------------------------------------------------------------------------

-- Whether a rule names a field: "h_*" are all that begin so.
create or replace function ql.names(fields jsonb, field text) returns boolean language sql immutable as $$
  select exists (
    select from jsonb_array_elements_text(fields) named
    where named = field or (right(named, 1) = '*' and starts_with(field, left(named, -1))))
$$;

-- What a record says to somebody with these rights: all, a part, or nothing. `reads` names his companies, and for each
-- list what he sees of it. Lists that it doesn't name are hidden.
create or replace function ql.seen(reads jsonb, c text, v jsonb) returns jsonb language plpgsql immutable as $$
declare
  list text := case when starts_with(c, 'co:') then split_part(c, ':', 3) else c end;
  rule jsonb := reads->'lists'->list;
begin
  if reads->'cos' <> '[]' and (
    (starts_with(c, 'co:') and not reads->'cos' ? split_part(c, ':', 2))
    or (c = 'meta:companies' and not reads->'cos' ? (v->>'id'))
  ) then return null; end if;
  -- What was deleted is as secret as it was before.
  if list = 'binRec' and reads->'lists'->(v->>'tb') <> '{}' is not false then return null; end if;
  if rule is null or v->>(rule->'never'->>0) ~ (rule->'never'->>1) then return null; end if;
  if rule->'whole' ? (v->>'type') then return v; end if;
  if rule ? 'show' or rule ? 'hide' then
    return (
      select coalesce(jsonb_object_agg(key, value), '{}') from jsonb_each(v)
      where case when rule ? 'show' then ql.names(rule->'show', key) else not ql.names(rule->'hide', key) end);
  end if;
  if rule ? 'sums' then
    return jsonb_set(v, '{rows}', (
      select jsonb_build_array(jsonb_object_agg(field, (
        select coalesce(sum((one->>field)::numeric), 0) from jsonb_array_elements(v->'rows') one
        where jsonb_typeof(one->field) = 'number')) || '{"empId": ""}')
      from jsonb_array_elements_text(rule->'sums') field));
  end if;
  return v;
end $$;

create or replace function ql.reads_of(who ql.users) returns jsonb language sql immutable as
$$ select case who.role when 'Admin' then null else coalesce(who.can->'reads', '{"cos": ["-"]}') end $$;

-- A record as a user gets it, or nothing. Admins have no limits (`reads` is null).
create or replace function ql.row_for(reads jsonb, r ql.records) returns jsonb language plpgsql immutable as $$
declare shown jsonb := case when reads is null then r.v else ql.seen(reads, r.c, r.v) end;
begin
  if shown is null and r.v is not null then return null; end if;
  return jsonb_build_object('c', r.c, 'id', r.id, 'v', shown, 'del', r.v is null, 'ver', r.ver, 'seq', r.seq,
    'ord', r.ord, 'by', r.author) || case when shown is distinct from r.v then '{"part": true}'::jsonb else '{}' end;
end $$;

-- Calls may take three seconds in a new project, and a document with 20 MB of files takes longer: both functions of the
-- sync have a minute.

-- A page of what changed since `p_after`. With `p_withheld`, the mark that an earlier user had, only what was kept from
-- him and this one may see.
create or replace function public.ql_pull(p_token text, p_after bigint default 0, p_withheld text default null)
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp
set statement_timeout = '1min' as $$
declare
  me users := ql.signed_in(p_token);
  mine jsonb := ql.reads_of(me);
  theirs jsonb := nullif(p_withheld, '')::jsonb;
  page jsonb;
  last bigint;
begin
  if p_withheld = '' then return jsonb_build_object('rows', '[]'::jsonb, 'after', p_after, 'more', false); end if;
  with next as materialized (
    select r, seq, sum(pg_column_size(v)) over (order by seq) - pg_column_size(v) as before
    from (select r, seq, v from records r where company = me.company and seq > p_after order by seq limit 1000) page
  ), fitting as materialized (select r, seq from next where coalesce(before, 0) < 2000000),
  told as materialized (select r, seq, ql.row_for(mine, r) as told from fitting)
  select (
    select coalesce(jsonb_agg(told order by seq), '[]') from told
    where told is not null and (theirs is null
      or ((r).v is not null and ql.seen(theirs, (r).c, (r).v) @> (told->'v') is not true))),
    (select max(seq) from fitting) into page, last;
  -- A server that was restored from an older copy has less than the computer knows: then it says so.
  return jsonb_build_object('rows', page,
    'after', coalesce(last, (select least(p_after, seq) from companies where id = me.company)),
    'more', exists (select from records where company = me.company and seq > last));
end $$;

-- Who may write what -------------------------------------------------------------------------------------------------

-- Whether nothing stands there, or only what a new record begins with.
create or replace function ql.is_blank(value jsonb, first jsonb) returns boolean language sql immutable as $$
  select coalesce(value, 'null') in ('null', '""', '0', '"0"', 'false', '[]', '{}') or value is not distinct from first
$$;

-- Whether one of somebody's rules allows a change. Each may name records with certain values (`where`, and `was` for
-- before the change), what is done (`ops`: "new", "change" or "delete"), the only fields that change (`only`), or those
-- that don't (`but`): a new record has in them what it begins with (`first`), or nothing.
create or replace function ql.allows(rules jsonb, old jsonb, new jsonb) returns boolean language plpgsql immutable as $$
declare
  done text := case when old is null then 'new' when new is null then 'delete' else 'change' end;
  fields jsonb;
  rule jsonb;
begin
  for rule in select one from jsonb_array_elements(rules) one loop
    continue when rule ? 'ops' and not rule->'ops' ? done;
    continue when exists (
      select from jsonb_each(rule->'where') wanted
      where not (wanted.value @> coalesce(coalesce(old, new)->wanted.key, 'null')
        and wanted.value @> coalesce(coalesce(new, old)->wanted.key, 'null')));
    continue when exists (
      select from jsonb_each(rule->'was') wanted where not wanted.value @> coalesce(old->wanted.key, 'null'));
    if new is null or not (rule ? 'only' or rule ? 'but') then return true; end if;
    fields := coalesce(fields, (
      select coalesce(jsonb_agg(key), '[]')
      from (select jsonb_object_keys(coalesce(old, '{}')) union select jsonb_object_keys(new)) keys(key)
      where old->key is distinct from new->key));
    if not exists (
      select from jsonb_array_elements_text(fields) field
      where (rule ? 'only' and not ql.names(rule->'only', field)) or (rule ? 'but' and ql.names(rule->'but', field)
        and not (old is null and ql.is_blank(new->field, rule->'first'->field)))
    ) then return true; end if;
  end loop;
  return false;
end $$;

-- Whether somebody is meant by the key of an approver.
create or replace function ql.is_asked(key text, who ql.users) returns boolean language sql immutable as
$$ select key = 'user:' || who.uid or key = 'role:' || who.role or (key = 'admin' and who.role = 'Admin') $$;

-- The places among the open approvers of a step that somebody may take: his own, and those of people who are away.
create or replace function ql.places(me ql.users, cid text, approval jsonb, maker text)
returns jsonb language sql stable set search_path = ql, extensions, pg_temp as $$
  select coalesce(jsonb_agg(distinct n - 1), '[]')
  from (select approval->'steps'->(approval->>'step')::int as step) now_is,
    jsonb_array_elements_text(step->'who') with ordinality asked(key, n)
  join users other on other.company = me.company and not other.off and other.uid <> maker and ql.is_asked(key, other)
  where maker <> me.uid and not (step->>'mode' = 'all' and approval->'got' @> to_jsonb(n - 1))
    and (other.uid = me.uid or exists (
      -- The clocks of both may be a day apart.
      select from records where company = me.company and c = 'co:' || cid || ':apprDeleg' and id = other.uid
        and v->>'to' = me.uid and v->>'from' <= (current_date + 1)::text
        and (coalesce(v->>'until', '') = '' or v->>'until' >= (current_date - 1)::text)))
$$;

-- Who made what waits for approval. What a schedule made is nobody's: then whoever sent it doesn't approve it, or anybody
-- could say so of his own. Only an Admin may, since he may be the only one.
create or replace function ql.maker_of(r ql.records, me ql.users) returns text language sql immutable as
$$ select coalesce(nullif(r.v->'approval'->>'byId', ''), case when me.role = 'Admin' then '' else r.uid end) $$;

-- What is wrong with what became of an approval, empty where that can't be told yet. Whether something needs one is up to
-- the program.
create or replace function ql.approval_fault(me ql.users, cid text, old jsonb, maker text, new jsonb)
returns text language plpgsql stable set search_path = ql, extensions, pg_temp as $$
declare
  is_same boolean := old->'at' = new->'at' and old->'byId' = new->'byId' and old->'steps' = new->'steps';
  state text := new->>'state';
  step int := (new->>'step')::int;
  was int := (old->>'step')::int;
  -- What the program writes where no rule asks for an approval any more.
  is_free boolean := new->'hist'->-1->>'act' is not distinct from 'Changed – needs no approval';
  is_own boolean := coalesce(new->>'byId', '') in ('', me.uid);
  places jsonb;
  is_done boolean;
begin
  if new is null or new = old then return null; end if;
  if is_same is not true then
    -- Its maker sends it before anybody has decided. What went on from there on his computer before this server heard of
    -- it waits for an Admin to bring it: refused, it would be lost.
    return case when not (is_own and (is_free or state in ('rejected', 'withdrawn')
        or (state = 'pending' and step = 0 and new->'got' = '[]')))
      and not (me.role = 'Admin' and (not is_own
        or (new->>'at')::timestamptz < (select created from companies where id = me.company))) then '' end;
  end if;
  if old->>'state' in ('approved', 'withdrawn') then return 'it was decided already'; end if;
  -- Its maker withdraws it, sends it again, or corrects it so that no rule asks for an approval any more.
  if state = 'withdrawn' or old->>'state' = 'rejected' or is_free then
    return case when maker <> me.uid and me.role <> 'Admin' then 'only the person who made it may do that'
      when state = 'pending' and (step <> 0 or new->'got' <> '[]') then 'it begins again with the first step'
      when state = 'approved' and not is_free then 'it was rejected' end;
  end if;
  places := ql.places(me, cid, old, maker);
  if maker = me.uid then return 'nobody approves his own entry'; end if;
  if places = '[]' and me.role <> 'Admin' then return 'you are not an approver for this step'; end if;
  -- An Admin whom nobody asked decides for all.
  is_done := places = '[]' or old->'steps'->was->>'mode' <> 'all'
    or jsonb_array_length(old->'got') + 1 >= jsonb_array_length(old->'steps'->was->'who');
  return case
    when state = 'rejected' then null
    when step = was and state = 'pending' and (new->'got') - -1 = old->'got' and places @> (new->'got'->-1) then null
    when step = was + 1 and is_done and new->'got' = '[]'
      and (state = 'approved') = (step >= jsonb_array_length(old->'steps')) then null
    else 'there are more approvers to ask' end;
end $$;

-- The same for a request of the queue. Only its maker corrects what it asks for, and then it is judged anew.
create or replace function ql.request_fault(me ql.users, cid text, old jsonb, maker text, new jsonb)
returns text language plpgsql stable set search_path = ql, extensions, pg_temp as $$
declare marks text[] := array['approval', 'released'];
begin
  if old is not null and (new - marks is distinct from old - marks)
    and ((maker <> me.uid and me.role <> 'Admin') or new->'approval' = old->'approval') then
    return 'only the person who made it may change it';
  end if;
  -- Nobody asks for what he couldn't enter.
  if me.role <> 'Admin' and new->'recs' is distinct from old->'recs' and exists (
    select from jsonb_array_elements(new->'recs') one
    where not ql.allows(coalesce(me.can->'writes'->'lists'->(one->>'arr'), '[]'), null, one->'rec')) then
    return 'your role may not change this';
  end if;
  return ql.approval_fault(me, cid, old->'approval', maker, new->'approval');
end $$;

-- The same for a whole document: its mark keeps it out of the books.
create or replace function ql.doc_fault(me ql.users, cid text, old jsonb, maker text, new jsonb)
returns text language plpgsql stable set search_path = ql, extensions, pg_temp as $$
declare state text := new->'approval'->>'state';
begin
  if state in ('pending', 'rejected', 'withdrawn')
    and new->>'appr' is distinct from (case state when 'pending' then 'pending' else 'rejected' end) then
    return 'it still needs approval';
  end if;
  if old->>'appr' = 'pending' and not old ? 'approval' and not new ? 'appr' and me.role <> 'Admin' then
    return 'only an Admin can approve';
  end if;
  -- What comes back from the recycle bin was approved before.
  return ql.approval_fault(me, cid, coalesce(old, (
    select v from records where company = me.company and c = 'co:' || cid || ':bin' and id = new->>'id'))->'approval',
    maker, new->'approval');
end $$;

-- Why a user may not make a change, or nothing. An empty text says that nobody knows yet: his program has lists that an
-- Admin's doesn't. `released` are the records that he approves with it, by their lists.
create or replace function ql.refusal(me ql.users, c text, id text, old jsonb, maker text, new jsonb, released jsonb)
returns text language plpgsql stable set search_path = ql, extensions, pg_temp as $$
declare
  cid text := split_part(c, ':', 2);
  list text := split_part(c, ':', 3);
  writes jsonb := me.can->'writes';
  cos jsonb := coalesce(me.can->'reads'->'cos', '["-"]');
  approval text := case list when 'docs' then ql.doc_fault(me, cid, old, maker, new)
    when 'apprQueue' then ql.request_fault(me, cid, old, maker, new) end;
begin
  if c !~ '^(meta:(cfg|companies|audit)|co:[^:]+:[A-Za-z0-9_]+)$' then return 'there is no such list'; end if;
  if approval is not null then return approval; end if;
  if (list = 'audit' or c = 'meta:audit') and old is not null then return 'the log of changes stays as it is'; end if;
  if me.role = 'Admin' then return null; end if;
  if writes is null then return ''; end if;
  if list <> '' and cos <> '[]' and not cos ? cid then return 'you may not open this company'; end if;
  if list = 'audit' or c = 'meta:audit' then return null; end if;
  if c = 'meta:cfg' then return 'only an Admin can do this'; end if;
  if c = 'meta:companies' then
    -- Whoever has the settings of a company may give it another name.
    return case when not (writes->'settings' ? '*' and old is not null and new is not null and (cos = '[]' or cos ? id))
      then 'only an Admin can do this' end;
  end if;
  if list = 'apprDeleg' then return case when id <> me.uid then 'everybody hands on only his own approvals' end; end if;
  if list = 'settings' then
    return case when id = 'apprRules' or not ql.names(writes->'settings', id)
      then 'your role may not change this setting' end;
  end if;
  -- What was paid otherwise meanwhile stays on account.
  if released->list->id = new or (list in ('payments', 'closeLog') and released ? list and new is not null) then
    return null;
  end if;
  -- An approver decides over documents that he may not write.
  if list = 'docs' and old->'approval' is distinct from new->'approval' and old->'approval'->>'state' = 'pending'
    and ql.allows('[{"only": ["approval", "appr", "apprBy", "apprOk", "status"]}]', old, new) then return null; end if;
  if not writes->'lists' ? list then return ''; end if;
  return case when not ql.allows(writes->'lists'->list, old, new) then 'your role may not change this' end;
end $$;

-- What the last approval of a request puts into the books, by list and id: its approver may write that, whatever else he
-- may not. A closed month that is opened again has no records.
create or replace function ql.released_by(me ql.users, cid text, old ql.records, new jsonb)
returns jsonb language sql stable as $$
  select coalesce(jsonb_object_agg(list, recs), '{"closeLog": {}}') from (
    select rec->>'arr' as list, jsonb_object_agg(rec->'rec'->>'id', rec->'rec') as recs
    from jsonb_array_elements(old.v->'recs') rec group by 1
  ) lists
  where old.v->'approval'->>'state' = 'pending' and new->'approval'->>'state' = 'approved'
    and ql.maker_of(old, me) <> me.uid
    and ql.approval_fault(me, cid, old.v->'approval', ql.maker_of(old, me), new->'approval') is null
$$;

-- Takes changes of a computer: each made from a version that it had (`base`). Those with the same `step` are
-- taken or refused together. What is `later` was neither: it can be sent again once an Admin has signed in with
-- the same version of the program.
create or replace function public.ql_put(p_token text, p_rows jsonb)
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp
set statement_timeout = '1min' as $$
declare
  me users := ql.signed_in(p_token);
  reads jsonb := ql.reads_of(me);
  prev bigint;
  next bigint;
  step jsonb;
  sent jsonb;
  new jsonb;
  hidden jsonb;
  known records;
  released jsonb;
  why text;
  todo records[];
  same jsonb;
  is_refused boolean;
  ok jsonb := '[]';
  conflict jsonb := '[]';
  denied jsonb := '[]';
  later jsonb := '[]';
begin
  perform ql.demand_open();
  if octet_length(p_rows::text) > 40000000 or jsonb_array_length(p_rows) > 2000 then
    raise exception 'Too much at once – send it in parts';
  end if;
  -- One computer after the other, so that whoever has read up to a number has everything before it.
  select seq into prev from companies where id = me.company for update;
  next := prev;
  for step in
    select jsonb_agg(one order by n) from jsonb_array_elements(p_rows) with ordinality rows(one, n)
    group by coalesce(one->>'step', n::text), one ? 'step' order by min(n)
  loop
    todo := '{}';
    same := '[]';
    is_refused := false;
    released := '{}';
    for sent in select one from jsonb_array_elements(step) one where one->>'c' like '%:apprQueue' loop
      select * into known from records where company = me.company and c = sent->>'c' and id = sent->>'id';
      if known.v is not null then
        released := released || ql.released_by(me, split_part(known.c, ':', 2), known, sent->'v');
      end if;
    end loop;
    for sent in select one from jsonb_array_elements(step) one loop
      perform ql.demand_text(sent->>'id', 1, 300, 'The id of a record');
      new := case when (sent->>'del')::boolean then null else nullif(sent->'v', 'null') end;
      select * into known from records where company = me.company and c = sent->>'c' and id = sent->>'id';
      if new is not null and known.v is not null and jsonb_typeof(new) = 'object' then
        -- What this computer, or its user, never saw stays.
        if (sent->>'part')::boolean then
          new := known.v || case when known.c like '%:payruns' then new - 'rows' else new end;
        end if;
        if reads is not null then
          hidden := ql.seen(reads, known.c, known.v);
          if hidden <> known.v then
            new := new || (select coalesce(jsonb_object_agg(key, value), '{}') from jsonb_each(known.v)
              where not hidden ? key);
          end if;
        end if;
      end if;
      if known.c is not null and known.v is not distinct from new then
        -- The answer to an earlier call was lost.
        same := same || jsonb_build_object('c', known.c, 'id', known.id, 'ver', known.ver, 'ord', known.ord);
        continue;
      end if;
      why := ql.refusal(me, sent->>'c', sent->>'id', known.v, ql.maker_of(known, me), new, released);
      if why is not null or coalesce(known.ver, 0) <> coalesce((sent->>'base')::int, 0) then
        is_refused := true;
        if why = '' then
          later := later || jsonb_build_object('c', sent->'c', 'id', sent->'id');
          continue;
        end if;
        hidden := coalesce(case when known.c is not null then ql.row_for(reads, known) end,
          jsonb_build_object('c', sent->'c', 'id', sent->'id', 'v', null, 'del', true,
            'ver', coalesce(known.ver, 0), 'by', ''));
        if why is null then conflict := conflict || hidden;
        else denied := denied || (hidden || jsonb_build_object('why', why)); end if;
      end if;
      known.company := me.company;
      known.c := sent->>'c';
      known.id := sent->>'id';
      known.v := new;
      todo := todo || known;
    end loop;
    continue when is_refused;
    ok := ok || same;
    foreach known in array todo loop
      next := next + 1;
      insert into records (company, c, id, v, ver, seq, ord, author, uid)
      values (me.company, known.c, known.id, known.v, 1, next, next, me.name, me.uid)
      on conflict (company, c, id) do update
      set v = excluded.v, ver = records.ver + 1, seq = excluded.seq, author = excluded.author, uid = excluded.uid
      returning * into known;
      ok := ok || jsonb_build_object('c', known.c, 'id', known.id, 'ver', known.ver, 'ord', known.ord);
    end loop;
  end loop;
  update companies set seq = next, last = now() where id = me.company;
  return jsonb_build_object(
    'ok', ok, 'conflict', conflict, 'denied', denied, 'later', later, 'prev', prev, 'max', next);
end $$;

-- Pages for customers and suppliers ----------------------------------------------------------------------------------

create or replace function ql.may_share(me ql.users, kind text, pid text) returns boolean language sql immutable as $$
  select me.role = 'Admin' or (
    coalesce(me.can->'writes'->'lists'->case kind when 'C' then 'customers' else 'suppliers' end, '[]') <> '[]'
    and (me.can->'reads'->'cos' = '[]' or me.can->'reads'->'cos' ? split_part(pid, ':', 1)))
$$;

create or replace function ql.demand_party(me ql.users, kind text, pid text) returns void language plpgsql as $$
begin
  if kind is null or kind not in ('C', 'S') then raise exception 'There are customers and suppliers'; end if;
  if ql.may_share(me, kind, pid) is not true then raise exception 'Your role may not share this account'; end if;
end $$;

-- Whether somebody may note that a customer accepted a quotation.
create or replace function ql.may_accept(me ql.users) returns boolean language sql immutable as $$
  select me.role = 'Admin' or ql.allows(coalesce(me.can->'writes'->'lists'->'docs', '[]'),
    '{"type": "QT"}', '{"type": "QT", "status": "accepted", "acceptedAt": "", "acceptedVia": ""}')
$$;

-- Opens a page, or another one in its place. With `p_known`, the account on it is only brought up to date: a computer that
-- hasn't heard yet that the link was switched off or replaced doesn't bring it back. Answers whether it opens.
create or replace function public.ql_party_publish(
  p_token text, p_kind text, p_pid text, p_link_hash text, p_snap jsonb, p_expires timestamptz,
  p_known boolean default false
) returns boolean language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare me users := ql.signed_in(p_token);
begin
  perform ql.demand_party(me, p_kind, p_pid);
  perform ql.demand_text(p_pid, 1, 200, 'The id of a party');
  perform ql.demand_text(p_snap::text, 2, 3000000, 'The account');
  if p_link_hash !~ '^[0-9a-f]{64}$' then raise exception 'This is no link'; end if;
  if p_known then
    update party_links set snap = p_snap
    where company = me.company and kind = p_kind and pid = p_pid and hash = p_link_hash;
    return found;
  end if;
  insert into party_links (company, kind, pid, hash, snap, expires)
  values (me.company, p_kind, p_pid, p_link_hash, p_snap, p_expires)
  on conflict (company, kind, pid) do update
  set hash = excluded.hash, snap = excluded.snap, expires = excluded.expires;
  return true;
end $$;

-- Closes a page; with `p_link_hash` only if it still has that link.
create or replace function public.ql_party_revoke(p_token text, p_kind text, p_pid text, p_link_hash text default null)
returns void language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare me users := ql.signed_in(p_token);
begin
  perform ql.demand_party(me, p_kind, p_pid);
  delete from party_links
  where company = me.company and kind = p_kind and pid = p_pid and hash = coalesce(p_link_hash, hash);
end $$;

-- What parties sent. A computer names what it has got (`p_done`); what nobody named within five minutes is given again.
create or replace function public.ql_party_inbox(p_token text, p_done jsonb default '[]')
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare
  me users := ql.signed_in(p_token);
  answer jsonb;
begin
  -- Only who gets them may say that they are stored.
  delete from party_messages where company = me.company and given is not null and p_done @> to_jsonb(id)
    and ql.may_share(me, kind, pid) and (what <> 'accept' or ql.may_accept(me));
  with taken as (
    update party_messages set given = now() where id in (
      select id from party_messages
      where company = me.company and (given is null or given < now() - interval '5 minutes')
        and ql.may_share(me, kind, pid) and (what <> 'accept' or ql.may_accept(me))
      order by id limit 200 for update skip locked)
    returning *
  )
  select coalesce(jsonb_agg(jsonb_build_object(
    'id', id, 'kind', kind, 'party_id', pid, 'what', what, 'body', body, 'at', at) order by id), '[]')
  into answer from taken;
  return answer;
end $$;

create or replace function ql.party_link(p_t text) returns ql.party_links language plpgsql
set search_path = ql, extensions, pg_temp as $$
declare link party_links;
begin
  perform ql.demand_open();
  select l.* into link from party_links l join companies on companies.id = l.company and not suspended
  where hash = encode(ql.hash(p_t), 'hex') and (expires is null or expires > now());
  if not found then raise exception 'This link no longer works – ask for a new one'; end if;
  return link;
end $$;

-- For the party's own page, with the text of its link (`p_t`): the account as it was published last.
create or replace function public.ql_party_open(p_t text)
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare link party_links := ql.party_link(p_t);
begin
  return jsonb_build_object('snap', link.snap, 'expires', link.expires);
end $$;

-- The party accepts one of its quotations ({"doc"}, and the "total" that it read), or writes something ({"text"}).
create or replace function public.ql_party_send(p_t text, p_what text, p_body jsonb)
returns void language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare
  link party_links := ql.party_link(p_t);
  quote jsonb;
  body jsonb;
begin
  if (select count(*) from party_messages
    where company = link.company and kind = link.kind and pid = link.pid and at > now() - interval '1 day') >= 50 then
    raise exception 'That is enough for one day – please call us';
  end if;
  if p_what = 'accept' then
    select one into quote from jsonb_array_elements(link.snap->'quotes') one
    where one->>'id' = p_body->>'doc' and (one->>'canAccept')::boolean
      -- The account may have been published days ago.
      and coalesce(nullif(one->>'until', '')::date, current_date) >= current_date
      and coalesce(p_body->'total', one->'total', '0') = coalesce(one->'total', '0');
    if quote is null then raise exception 'This quotation can no longer be accepted'; end if;
    body := jsonb_build_object('doc', quote->'id', 'number', quote->'number', 'total', quote->'total');
    -- Until the account is published again, the page shows what was accepted.
    update party_links set snap = jsonb_set(snap, '{quotes}', (
      select jsonb_agg(case when one = quote then one || '{"canAccept": false, "status": "accepted"}' else one end)
      from jsonb_array_elements(snap->'quotes') one)) where hash = link.hash;
  else
    perform ql.demand_text(trim(p_body->>'text'), 1, 2000, 'The message');
    body := jsonb_build_object('text', trim(p_body->>'text'));
  end if;
  insert into party_messages (company, kind, pid, what, body)
  values (link.company, link.kind, link.pid, case p_what when 'accept' then p_what else 'message' end, body);
end $$;

-- Other programs -----------------------------------------------------------------------------------------------------

create or replace function public.ql_api_key_add(
  p_token text, p_name text, p_cid text, p_scopes jsonb, p_key_hash text, p_prefix text
) returns void language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare me users := ql.admin_in(p_token);
begin
  perform ql.demand_text(trim(p_name), 1, 100, 'The name');
  if p_key_hash !~ '^[0-9a-f]{64}$' or length(p_prefix) <> 14 then raise exception 'This is no key'; end if;
  if p_scopes = '[]' or exists (
    select from jsonb_array_elements_text(p_scopes) scope
    where scope !~ '^((read|write):(customers|suppliers|items|docs)|read:(payments|expenses|accounts))$'
  ) then raise exception 'Tick at least one permission'; end if;
  insert into api_keys (company, cid, name, scopes, hash, prefix)
  values (me.company, p_cid, trim(p_name), p_scopes, p_key_hash, p_prefix);
end $$;

create or replace function public.ql_api_key_list(p_token text)
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare me users := ql.admin_in(p_token);
begin
  return (
    select coalesce(jsonb_agg(jsonb_build_object('id', id, 'name', name, 'prefix', prefix, 'scopes', scopes,
      'last_used', last_used, 'revoked', revoked) order by id), '[]') from api_keys where company = me.company);
end $$;

create or replace function public.ql_api_key_revoke(p_token text, p_prefix text)
returns void language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare me users := ql.admin_in(p_token);
begin
  update api_keys set revoked = true where company = me.company and prefix = p_prefix;
end $$;

create or replace function public.ql_api_log_list(p_token text, p_limit int default 200)
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare me users := ql.admin_in(p_token);
begin
  return (
    select coalesce(jsonb_agg(
      jsonb_build_object('id', id, 'at', at, 'prefix', prefix, 'scope', scope) order by id desc), '[]')
    from (select * from api_log where company = me.company order by id desc limit least(p_limit, 1000)) last);
end $$;

-- The key of a call, if it may do this. A key makes at most 120 calls a minute.
create or replace function ql.api_key(p_key text, p_scope text) returns ql.api_keys language plpgsql
set search_path = ql, extensions, pg_temp as $$
declare key api_keys;
begin
  perform ql.demand_open();
  select k.* into key from api_keys k join companies on companies.id = k.company and not suspended
  where hash = encode(ql.hash(p_key), 'hex') and not revoked
    -- A firm that was deleted doesn't come back by what others write.
    and not exists (select from records where company = k.company and c = 'meta:companies' and id = k.cid and v is null)
  for update of k;
  if not found then raise exception 'This API key is not known'; end if;
  if not key.scopes ? p_scope then raise exception 'This API key may not %', p_scope; end if;
  if (select count(*) from api_log
    where company = key.company and prefix = key.prefix and at > now() - interval '1 minute') >= 120 then
    raise exception 'Too many calls – wait a minute';
  end if;
  delete from api_log where company = key.company and prefix = key.prefix and at < now() - interval '30 days';
  insert into api_log (company, prefix, scope) values (key.company, key.prefix, p_scope);
  update api_keys set last_used = now() where id = key.id;
  return key;
end $$;

-- What other programs get of a record: no links, files or notes of approvals. A document with a password stays here.
create or replace function ql.api_value(v jsonb) returns jsonb language sql immutable as
$$ select v - array['portal', 'pw', 'intl', 'pdfs', 'photos', 'photo', 'versions', 'approval'] $$;

-- The records of a list (`p_table`), as they are now, in the order in which they changed. `next` is the next `p_after`.
create or replace function public.ql_api_v1_list(
  p_key text, p_table text, p_after bigint default 0, p_limit int default 100
) returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare key api_keys := ql.api_key(p_key, 'read:' || p_table);
begin
  return (
    select jsonb_build_object(
      'records', coalesce(jsonb_agg(ql.api_value(v) order by seq), '[]'), 'next', coalesce(max(seq), p_after))
    from (
      select v, seq from records
      where company = key.company and c = 'co:' || key.cid || ':' || p_table and seq > p_after
        and v is not null and coalesce(v->>'pw', '') = ''
      order by seq limit least(p_limit, 500)) page);
end $$;

-- What a firm has chosen that decides over records of other programs.
create or replace function ql.chosen(key ql.api_keys) returns jsonb language sql stable
set search_path = ql, extensions, pg_temp as $$
  select coalesce(jsonb_object_agg(id, v), '{}') from records
  where company = key.company and c = 'co:' || key.cid || ':settings'
    and id in ('closedTo', 'lockDate', 'features', 'currency')
$$;

-- Stops a customer, supplier or item that the program couldn't show, and what would change months that are closed: what
-- somebody owed at first counts there, and what an item began with.
create or replace function ql.demand_named(key ql.api_keys, old jsonb, new jsonb) returns void language plpgsql as $$
declare closed text := ql.chosen(key)->>'closedTo';
begin
  if coalesce(trim(new->>'name'), '') = '' then raise exception 'A record needs its name'; end if;
  if closed <> '' and exists (
    select from unnest(array['openBal', 'openQty'] || case when old is not null
      then array['openDate', 'openWh', 'cost', 'oldCosts', 'track'] end) field
    where new->>field is distinct from old->>field
      and not (ql.is_blank(new->field, null) and ql.is_blank(old->field, null))
  ) then raise exception 'The books are closed up to %: what a record began with stays as it is', closed; end if;
end $$;

-- Stops what the program couldn't show or book, and what would change a month that is closed.
create or replace function ql.demand_document(key ql.api_keys, doc jsonb) returns void language plpgsql as $$
declare
  day text := doc->>'date';
  chosen jsonb := ql.chosen(key);
begin
  if doc is null then return; end if;
  if coalesce(day, '') !~ '^\d{4}-\d\d-\d\d$' or coalesce(doc->>'type', '') = '' then
    raise exception 'A document needs its type and its date (YYYY-MM-DD)';
  end if;
  -- Refuses days that no calendar has.
  perform day::date, nullif(doc->>'due', '')::date;
  if doc->>'type' !~ '^(QT|PI|SO|INV|TI|RC|DN|PS|PL|WL|CN|DBN|PO|PB|PR)$' then
    raise exception 'There is no type %', doc->>'type';
  end if;
  if jsonb_typeof(doc->'lines') <> 'array' then raise exception 'The lines of a document are a list'; end if;
  if exists (
    select from jsonb_array_elements(doc->'lines') line
    where jsonb_typeof(line) <> 'object' or jsonb_typeof(line->'desc') <> 'string'
      or jsonb_typeof(line->'unit') <> 'string'
  ) then raise exception 'Each line is an object, with texts as desc and unit'; end if;
  if doc->>'cur' not in ('', chosen->>'currency') and ql.is_blank(doc->'rate', null) then
    raise exception 'A document in % needs its rate', doc->>'cur';
  end if;
  if day <= chosen->>'closedTo' or (day <= chosen->>'lockDate' and coalesce(chosen->'features'->'lock', '1') not in ('0', 'false')) then
    raise exception 'The books are closed on %', day;
  end if;
end $$;

-- Adds a record, or changes the fields that are given of the one with its id.
create or replace function public.ql_api_v1_save(p_key text, p_table text, p_record jsonb)
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare
  key api_keys := ql.api_key(p_key, 'write:' || p_table);
  list text := 'co:' || key.cid || ':' || p_table;
  -- Only the program knows what was approved, taken over from older books or sold at its till.
  given jsonb := ql.api_value(p_record) - array['appr', 'apprBy', 'apprOk', 'created', 'opening']
    - case when p_record->'pos' = 'true' then 'pos' else '' end;
  known records;
  next bigint;
begin
  if coalesce(jsonb_typeof(p_record), '') <> 'object' then raise exception 'A record is an object'; end if;
  perform ql.demand_text(given::text, 2, 1000000, 'A record');
  given := jsonb_build_object('id', 'api' || encode(gen_random_bytes(8), 'hex')) || given;
  perform ql.demand_text(given->>'id', 1, 80, 'The id of a record');
  if exists (
    select from unnest(array['name', 'number', 'code', 'sku', 'unit', 'phone', 'email', 'ref', 'partyName']) field
    where jsonb_typeof(given->field) not in ('string', 'number', 'null')
  ) then raise exception 'Names, numbers and codes are texts'; end if;
  update companies set seq = seq + 1, last = now() where id = key.company returning seq into next;
  select * into known from records where company = key.company and c = list and id = given->>'id';
  if p_table = 'docs' then
    if known.uid <> '' then raise exception 'Somebody has written this document, or changed it since'; end if;
    given := given || '{"src": "api"}';
    perform ql.demand_document(key, coalesce(known.v, '{}') || given);
    perform ql.demand_document(key, known.v);
  else
    perform ql.demand_named(key, known.v, coalesce(known.v, '{}') || given);
  end if;
  insert into records (company, c, id, v, ver, seq, ord, author, uid)
  values (key.company, list, given->>'id', given, 1, next, next, 'API · ' || key.name, '')
  on conflict (company, c, id) do update
  set v = coalesce(records.v, '{}') || excluded.v, ver = records.ver + 1, seq = excluded.seq,
    author = excluded.author, uid = '';
  return jsonb_build_object('id', given->'id');
end $$;

-- What happened to the records of a firm since a change, in tables that somebody may read: at most 100 events.
create or replace function ql.events(p_company text, p_cid text, p_tables text[], p_after bigint)
returns table (seq bigint, event text, record jsonb) language sql stable
set search_path = ql, extensions, pg_temp as $$
  select r.seq, t || case when v is null then '.deleted' when ord > p_after then '.created' else '.updated' end,
    case when v is null then jsonb_build_object('id', r.id) else ql.api_value(v) end
  from records r join unnest(p_tables) t on r.c = 'co:' || p_cid || ':' || t
  where r.company = p_company and r.seq > p_after and not (v is null and ord > p_after) and coalesce(v->>'pw', '') = ''
  order by r.seq limit 100
$$;

-- The events that webhooks tell of, for programs that ask by themselves.
create or replace function public.ql_api_v1_events(p_key text, p_table text, p_after bigint default 0)
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare key api_keys := ql.api_key(p_key, 'read:' || p_table);
begin
  return (
    select jsonb_build_object('next', coalesce(max(seq), p_after),
      'events', coalesce(jsonb_agg(jsonb_build_object('event', event, 'record', record) order by seq), '[]'))
    from ql.events(key.company, key.cid, array[p_table], p_after));
end $$;

create or replace function public.ql_hook_save(
  p_token text, p_id text, p_cid text, p_url text, p_events jsonb, p_secret text, p_active boolean
) returns void language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare me users := ql.admin_in(p_token);
begin
  perform ql.demand_text(p_id, 1, 80, 'The id');
  perform ql.demand_text(p_secret, 16, 200, 'The secret');
  -- A name on the internet: nothing of the project's own network.
  if p_url !~* '^https://([a-z0-9-]+\.)+[a-z]{2,}(/[^\s]*)?$' or length(p_url) > 500
    or p_url ~* '^https://[^/]*\.(local|internal|localhost|lan|home|arpa)(/|$)' then
    raise exception 'The address must start with https:// and a name on the internet';
  end if;
  if p_events = '[]' or exists (
    select from jsonb_array_elements_text(p_events) event
    where event !~ '^(customers|suppliers|items|docs|payments|expenses|accounts)\.(created|updated|deleted)$'
  ) then raise exception 'Tick at least one event'; end if;
  if (select count(*) from hooks where company = me.company) >= 20 then
    raise exception 'There are 20 webhooks already';
  end if;
  insert into hooks (company, id, cid, url, events, secret, active, sent)
  select me.company, p_id, p_cid, p_url, p_events, p_secret, p_active, seq from companies where id = me.company
  on conflict (company, id) do update
  set url = excluded.url, events = excluded.events, secret = excluded.secret, active = excluded.active;
end $$;

create or replace function public.ql_hook_list(p_token text)
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare me users := ql.admin_in(p_token);
begin
  return (
    select coalesce(jsonb_agg(jsonb_build_object('id', id, 'url', url, 'events', events, 'last_status', last_status,
      'fails', fails) order by id), '[]') from hooks where company = me.company);
end $$;

create or replace function public.ql_hook_del(p_token text, p_id text)
returns void language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare me users := ql.admin_in(p_token);
begin
  delete from hooks where company = me.company and id = p_id;
end $$;

-- Sends what webhooks wait for, one delivery at a time for each. What didn't arrive is sent again, ever later.
create or replace function ql.deliver() returns void language plpgsql
set search_path = ql, extensions, pg_temp as $$
declare
  hook hooks;
  status int;
  body jsonb;
  last bigint;
begin
  for hook in
    select h.* from hooks h join companies on companies.id = h.company and not suspended where active for update of h
  loop
    if hook.request is not null then
      select status_code into status from net._http_response where id = hook.request;
      continue when not found and hook.tried > now() - interval '5 minutes';
      if status between 200 and 299 then hook.sent := hook.upto; else hook.fails := hook.fails + 1; end if;
      update hooks set sent = hook.sent, fails = hook.fails, last_status = coalesce(status, 0), request = null
      where company = hook.company and id = hook.id;
      continue when status not between 200 and 299 is not false;
    end if;
    continue when hook.last_status not between 200 and 299
      and hook.tried > now() - least(hook.fails, 60) * interval '1 minute';
    select jsonb_build_object('events', jsonb_agg(jsonb_build_object('event', event, 'record', record) order by seq)
        filter (where hook.events ? event)), max(seq) into body, last
    from ql.events(hook.company, hook.cid, array(
      select distinct split_part(event, '.', 1) from jsonb_array_elements_text(hook.events) event), hook.sent);
    continue when last is null;
    if body->'events' = 'null' then
      update hooks set sent = last where company = hook.company and id = hook.id;
      continue;
    end if;
    update hooks set upto = last, tried = now(), request = net.http_post(url := hook.url, body := body,
      headers := jsonb_build_object('Content-Type', 'application/json', 'X-Quarlo-Signature',
        encode(hmac(convert_to(body::text, 'UTF8'), convert_to(hook.secret, 'UTF8'), 'sha256'), 'hex')))
    where company = hook.company and id = hook.id;
  end loop;
end $$;

-- Support ------------------------------------------------------------------------------------------------------------

create or replace function public.ql_support_grant_add(p_token text, p_minutes int, p_reason text)
returns void language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare me users := ql.admin_in(p_token);
begin
  perform ql.demand_text(trim(p_reason), 1, 500, 'The reason');
  if p_minutes is null or p_minutes not between 1 and 1440 then raise exception 'At most 24 hours'; end if;
  insert into grants (company, by, reason, expires)
  values (me.company, me.name, trim(p_reason), now() + p_minutes * interval '1 minute');
end $$;

create or replace function public.ql_support_grant_list(p_token text)
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare me users := ql.admin_in(p_token);
begin
  return (
    select coalesce(jsonb_agg(jsonb_build_object('id', id, 'created', created, 'by', by, 'reason', reason,
      'expires', expires, 'reads', reads, 'active', expires > now()) order by id desc), '[]')
    from grants where company = me.company);
end $$;

create or replace function public.ql_support_grant_revoke(p_token text, p_grant bigint)
returns void language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare me users := ql.admin_in(p_token);
begin
  update grants set expires = now() where company = me.company and id = p_grant and expires > now();
end $$;

-- The provider's console ---------------------------------------------------------------------------------------------

create or replace function ql.operator_in(
  p_token text, p_what text, p_company text default '', p_detail jsonb default '{}'
) returns text language plpgsql set search_path = ql, extensions, pg_temp as $$
declare who operators;
begin
  select o.* into who from operators o join operator_sessions s on s.name = o.name
  where s.hash = ql.hash(p_token) and s.until > now();
  if not found then raise exception 'developer session expired – sign in again'; end if;
  if who.off then raise exception 'developer blocked'; end if;
  if p_what <> '' then
    insert into operator_log (who, what, company, detail) values (who.name, p_what, p_company, p_detail);
  end if;
  return who.name;
end $$;

create or replace function public.ql_dev_signin(p_name text, p_pw text, p_code text)
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare
  who operators;
  key text := 'operator ' || left(lower(trim(p_name)), 60);
  period bigint;
  token text := ql.new_token();
begin
  perform ql.demand_tries(key);
  select * into who from operators where lower(name) = lower(trim(p_name));
  period := ql.period_of(who.mfa, p_code, who.mfa_used);
  if not ql.fits(p_pw, who.pw) or period is null then return ql.wrong_try(key, 'Wrong name, password or code'); end if;
  if who.off then raise exception 'developer blocked'; end if;
  perform ql.right_try(key);
  update operators set mfa_used = period where name = who.name;
  delete from operator_sessions where until < now();
  insert into operator_sessions (hash, name) values (ql.hash(token), who.name);
  perform ql.operator_in(token, 'Signed in');
  return jsonb_build_object('token', token, 'name', who.name);
end $$;

create or replace function public.ql_dev_signout(p_token text) returns void language sql security definer
set search_path = ql, extensions, pg_temp as $$ delete from operator_sessions where hash = ql.hash(p_token) $$;

create or replace function public.ql_dev_companies(p_token text)
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
begin
  perform ql.operator_in(p_token, 'Companies listed');
  return (
    select coalesce(jsonb_agg(jsonb_build_object(
      'id', id, 'name', name, 'created', created, 'last', last, 'suspended', suspended, 'note', note,
      'users', (select count(*) from users where company = companies.id),
      'records', (select count(*) from records where company = companies.id and v is not null),
      'support', (select max(expires) from grants where company = companies.id and expires > now()),
      'layouts', (select v from records where company = companies.id and c = 'meta:cfg' and id = 'layouts')
    ) order by created), '[]') from companies);
end $$;

-- Suspends a company or lets it work again, or gives all of its computers other layouts for documents.
create or replace function public.ql_dev_company_set(p_token text, p_company text, p_data jsonb)
returns void language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare
  who text := ql.operator_in(p_token, 'Company changed', p_company, p_data - 'layouts'
    || case when p_data ? 'layouts' then '{"layouts": true}'::jsonb else '{}' end);
  next bigint;
begin
  update companies set seq = seq + (p_data ? 'layouts')::int,
    suspended = coalesce((p_data->>'suspended')::boolean, suspended),
    note = case when p_data ? 'suspended' then left(coalesce(p_data->>'note', ''), 500) else note end
  where id = p_company returning seq into next;
  if not found then raise exception 'There is no company with this code'; end if;
  if (p_data->>'suspended')::boolean then delete from sessions where company = p_company; end if;
  if p_data ? 'layouts' then
    perform ql.demand_text(p_data::text, 2, 2000000, 'The layouts');
    insert into records (company, c, id, v, ver, seq, ord, author, uid)
    values (p_company, 'meta:cfg', 'layouts', nullif(p_data->'layouts', 'null'), 1, next, next, who, '')
    on conflict (company, c, id) do update
    set v = excluded.v, ver = records.ver + 1, seq = excluded.seq, author = excluded.author, uid = '';
  end if;
end $$;

create or replace function public.ql_dev_platform(p_token text, p_data jsonb default '{}')
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
begin
  perform ql.operator_in(p_token, case when p_data = '{}' then '' else 'Maintenance changed' end, '', p_data);
  if p_data <> '{}' then
    update platform set maintenance = coalesce((p_data->>'maintenance')::boolean, false),
      message = left(coalesce(p_data->>'message', ''), 300), at = now();
  end if;
  return (select jsonb_build_object('maintenance', maintenance, 'message', message, 'at', at) from platform);
end $$;

create or replace function public.ql_dev_health(p_token text)
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
begin
  perform ql.operator_in(p_token, '');
  return jsonb_build_object(
    'version', current_setting('server_version'), 'time', now(),
    'companies', (select count(*) from companies), 'suspended', (select count(*) from companies where suspended),
    'users', (select count(*) from users where not off),
    'sessions', (select count(*) from sessions where used > now() - interval '12 hours'),
    'records', (select count(*) from records where v is not null), 'size', pg_database_size(current_database()),
    'wrong', (select count(*) from wrong where at > now() - interval '1 day'),
    'maintenance', (select maintenance from platform));
end $$;

create or replace function public.ql_dev_log_list(p_token text, p_limit int default 200)
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
begin
  perform ql.operator_in(p_token, '');
  return (
    select coalesce(jsonb_agg(jsonb_build_object(
      'at', at, 'who', who, 'what', what, 'company', company, 'detail', detail) order by id desc), '[]')
    from (select * from operator_log order by id desc limit least(p_limit, 1000)) last);
end $$;

create or replace function ql.no_secrets(v jsonb) returns jsonb language sql immutable as $$
  select case jsonb_typeof(v)
    when 'object' then (select coalesce(jsonb_object_agg(key, ql.no_secrets(value)), '{}') from jsonb_each(v)
      where key not in ('pin', 'pinSent', 'pw', 'portal', 'secret'))
    when 'array' then (select coalesce(jsonb_agg(ql.no_secrets(one) order by n), '[]')
      from jsonb_array_elements(v) with ordinality rows(one, n))
    else v end
$$;

-- A company's records, while its Admin allows it. Nobody needs passwords, PINs and links to help.
create or replace function public.ql_dev_support_pull(p_token text, p_company text, p_after bigint default 0)
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare allowed grants;
begin
  perform ql.operator_in(p_token, 'Records read', p_company);
  update grants set reads = reads + 1 where id = (
    select id from grants where company = p_company and expires > now() order by expires desc limit 1)
  returning * into allowed;
  if not found then raise exception 'The company Admin has not allowed support access'; end if;
  return jsonb_build_object('until', allowed.expires, 'rows', (
    select coalesce(jsonb_agg(
      jsonb_build_object('c', c, 'id', id, 'seq', seq, 'v', ql.no_secrets(v)) order by seq), '[]')
    from (
      select *, sum(pg_column_size(v)) over (order by seq) - pg_column_size(v) as before from (
        select * from records where company = p_company and seq > p_after and v is not null
        order by seq limit 1000) next) page
    where before < 2000000));
end $$;

-- The project --------------------------------------------------------------------------------------------------------

-- Somebody who looks after this whole server: he sees the names of all companies, suspends them, and reads records only
-- while their Admin allows it. Nobody is such a person until you run, in the SQL Editor,
--   select ql.add_operator('name', 'a long password');
-- and scan the answer with an authenticator app (any QR code maker shows it).
create or replace function ql.add_operator(p_name text, p_pw text) returns text language plpgsql
set search_path = ql, extensions, pg_temp as $$
declare key bytea := gen_random_bytes(20);
begin
  perform ql.demand_text(p_pw, 12, 200, 'The password');
  insert into operators (name, pw, mfa) values (trim(p_name), ql.new_pw(p_pw), key)
  on conflict (name) do update set pw = excluded.pw, mfa = excluded.mfa, mfa_used = 0, off = false;
  return ql.uri(trim(p_name), key);
end $$;

-- The tables are closed, and of the functions only those named ql_… can be called.
revoke all on schema ql from public, anon, authenticated;
do $$
declare name text;
begin
  for name in select tablename from pg_tables where schemaname = 'ql' loop
    execute format('alter table ql.%I enable row level security', name);
    execute format('revoke all on ql.%I from public, anon, authenticated', name);
  end loop;
  for name in select oid::regprocedure from pg_proc where pronamespace = 'ql'::regnamespace loop
    execute format('revoke all on function %s from public, anon, authenticated', name);
  end loop;
  for name in
    select oid::regprocedure from pg_proc
    where pronamespace = 'public'::regnamespace and proconfig @> array['search_path=ql, extensions, pg_temp']
  loop
    execute format('grant execute on function %s to anon, authenticated', name);
  end loop;
end $$;

-- Webhooks need two extensions that a project has, but not from the start: pg_net, which calls other servers, and
-- pg_cron, which does so every minute. Switch them on (Database → Extensions) and run this file again. Without them, all
-- else works, and other programs can ask for the same events (ql_api_v1_events).
do $$
begin
  if (select count(*) from pg_extension where extname in ('pg_net', 'pg_cron')) = 2 then
    perform cron.schedule('quarlo-webhooks', '* * * * *', 'select ql.deliver()');
  else
    raise notice 'Webhooks are not sent: pg_net and pg_cron are off. All else works.';
  end if;
end $$;

notify pgrst, 'reload schema';
