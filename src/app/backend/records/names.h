#pragma once

#include <cstdint>

#include "kit/base/gc_array.h"

// The names of all records, for headers that pass them on and need none of their fields: who looks
// at a post includes records/post.h.

namespace quorli {

class Channel;
class ExAppInfo;
class JoinSerial;
class HashTag;
enum class MemberAction : int32_t;

class Chat;
class ChatFxEvent;
class ChatSession;
enum class SessionType : int32_t;

class ContentData;
class ImageData;
class UploadState;

class IAPRecord;
class IAP_Product;
class Item;
class ItemDelivery;
class Pool;
class RedeemResult;
enum class ItemType : int32_t;

class Keep;
class NimbraMedia;
class Post;
class Topic;
class VoteEvent;
class VoteOption;
using PostList = GCArray<Post>;

class Quiz;
class QuizActivity;
class QuizAnnouncement;
class QuizBank;
class QuizList;
class QuizLog;
class QuizResponse;
class QuizReward;
class QuizTemp;
class QuizType;
class StudyCardContentList;
class StudyCardList;

class Material;
class Notification;
class Schedule;
class ScheduleTicket;
class SubscribeSummaryReport;
class Subscription;
enum class NotificationStatus : int32_t;
enum class ScheduleStatus : int32_t;
enum class SummaryGroup : int32_t;

}  // namespace quorli
